#pragma once

#include "ui/assets/Asset.h"

struct DialogFrameRef;

// The background of a conversation's frame, or none. A clip that is told to stop fades to black
// before its end. In the place of one that another follows, that one plays on.
Ref<Asset> makeDialogBackground(const DialogFrameRef& frame);
