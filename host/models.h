#pragma once

#include <string>

struct Job;

// Models in files of other programs: .obj, .pol, .mov. Each says in a Failure what went wrong.

// Makes a scene of one, named like its file, in a database, which is made where there is none
void importModel(const std::string &file, const std::string &database);

// All models of a scene into an .obj file
void exportModels(const Job &job);
