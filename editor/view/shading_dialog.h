#pragma once

struct VN_GraphicProps;

void VN_dialogHardShade(VN_GraphicProps *props); // settings of shaded views; also writes *props->glbVar
