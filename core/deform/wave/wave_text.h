#pragma once

#include <string>
#include <vector>

struct VN_Fcoor2D;
struct VN_WaveGraph;

// Shared by the graphs of waves and their files

std::string vn_waveNumber(float value, int decimals); // in the "C" locale, whatever the host has set

// In place of its points, with their bounds. False without memory: it stays
bool vn_waveSetGraph(VN_WaveGraph *graph, const std::vector<VN_Fcoor2D> &points);
