#pragma once

#include <string>

struct __VN_Model;

// Whole files and blocks of each kind, as bytes.

std::string modelFile(__VN_Model *model, float version,
                      bool tagged);                      // tagged: no table, codes in the records
std::string sampleModelFile(float version, bool tagged); // of sampleHierarchy
std::string sampleShapeFile();                           // for sampleShapeModel, as the next
std::string sampleClusterFile();
std::string sampleLatticeFile();
std::string sampleCurveRecord();
std::string sampleHierarchyBlock();

__VN_Model *sampleShapeModel(); // a spline with the cluster "ends"
