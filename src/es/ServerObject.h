#pragma once

#include "runtime/net/ServerObject.h"
