#pragma once

#include <string>
#include <vector>

struct VN_Fcoor2D;
struct VN_WaveGraph;

// Shared by the graphs of waves and their files

std::string vn_waveNumber(float value, int decimals); // always in the "C" locale

// Replaces the points and bounds of a graph. False: out of memory, and the graph is unchanged
bool vn_waveSetGraph(VN_WaveGraph *graph, const std::vector<VN_Fcoor2D> &points);
