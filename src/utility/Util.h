#pragma once

// The utility library, in its parts.
#include "utility/Captions.h"
#include "utility/Conversions.h"
#include "utility/Dates.h"
#include "utility/DisplayData.h"
#include "utility/Effects.h"
#include "utility/Format.h"
#include "utility/Layout.h"
#include "utility/Markup.h"
#include "utility/Memory.h"
#include "utility/Pictures.h"
#include "utility/Random.h"
