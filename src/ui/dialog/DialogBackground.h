#pragma once

#include "ui/assets/Asset.h"

struct DialogFrameRef;

// Returns the background of a conversation's frame, or null if it has none. An animated background
// may fade to black and stop, or be followed by another background.
Ref<Asset> makeDialogBackground(const DialogFrameRef& frame);
