#pragma once

#include "ui/assets/Asset.h"

struct DialogFrameRef;

// Returns the background of a frame in a conversation, or null if it has none.
Ref<Asset> makeDialogBackground(const DialogFrameRef& frame);
