#pragma once

#include <string>

struct Job;

// Imports and exports model files: .obj, .pol, .mov. Errors are thrown as Failure.

// Makes a scene from a model file, with the name of the file. The database is made if it doesn't exist.
void importModel(const std::string &file, const std::string &database);

// Writes all models of a scene to an .obj file.
void exportModels(const Job &job);
