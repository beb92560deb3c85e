#pragma once

// The utility library, in its parts.
#include "model/item/DisplayData.h"
#include "model/lang/Descriptions.h"
#include "model/utility/Conversions.h"
#include "ui/utility/Captions.h"
#include "ui/utility/Effects.h"
#include "ui/utility/Layout.h"
#include "ui/utility/Memory.h"
#include "ui/utility/Pictures.h"
#include "utility/Dates.h"
#include "utility/Format.h"
#include "utility/Markup.h"
#include "utility/Random.h"
