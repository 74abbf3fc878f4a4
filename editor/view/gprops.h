#pragma once

struct VN_GraphicProps;

// display settings dialog, writes props and *props->glbVar
void VN_dialogHardShade(VN_GraphicProps *props);
