// The one place where the layers are joined.
#pragma once

// Fills every hook and table through which a lower layer reaches a higher one. The program, the tools and tests of
// the whole call it first; a second call changes nothing.
void WireLayers();
