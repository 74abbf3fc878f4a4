#pragma once

struct VN_GraphicProps;

void VN_dialogHardShade(VN_GraphicProps *props); // how shaded views look; writes *props->glbVar, too
