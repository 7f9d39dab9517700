#pragma once
// The end of a frame: the scene leaves its own target for the back buffer.

/// Copies the scene to the back buffer; nothing to do when it was drawn there.
void RenderPostEffects();
