#pragma once

// The utility library, in its parts.
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Memory.h"
#include "ui/utility/Pictures.h"
#include "utility/Conversions.h"
#include "utility/Dates.h"
#include "utility/DisplayData.h"
#include "utility/Format.h"
#include "utility/Markup.h"
#include "utility/Random.h"
