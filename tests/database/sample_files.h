#pragma once

#include <string>

struct __VN_Model;

// Whole files, and blocks of each kind, as strings of bytes.

// tagged: without a table of codes, with codes in the records
std::string modelFile(__VN_Model *model, float version, bool tagged);
std::string sampleModelFile(float version, bool tagged); // of sampleHierarchy
std::string sampleShapeFile();                           // these are made from sampleShapeModel
std::string sampleClusterFile();
std::string sampleLatticeFile();
std::string sampleCurveRecord();
std::string sampleHierarchyBlock();

__VN_Model *sampleShapeModel(); // a spline with the cluster "ends"
