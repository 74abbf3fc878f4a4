#pragma once

#include <stdio.h>

#include <string>
#include <vector>

struct VN_DbInfo;
struct VN_ElemDict;
struct VN_RelDict;
struct __VN_Elem;

// The description of a scene is the text file "name.dsc" in SCENES. It lists the scene's elements by the names of their
// files, their relations, and everything that has no file of its own: the places of elements in the schematic view,
// their wire colour and display, the placement of root models, the goals of chains, and the range of frames.
//
//     SDSC3.7
//     ELEMENTS
//         CHAPTER MODELS NBELEM 2
//            car-body.1-0 ROOT ;
//            car-wheel.3-0 ;
//         EndOfCHAPTER
//     EndOfELEMENTS
//     RELATIONS
//         CHAPTER MODELS CHAPTER MODELS
//            1 0 110 ;
//         EndOfCHAPTER
//     EndOfRELATIONS
//     ENVIRONMENT
//         CHAPTER MODELS
//            0 SCHEM 4 0 0 SRT 1 1 1 0 0 0 0 0 0 ;
//            1 SCHEM 4 -2 0 USR ;
//         EndOfCHAPTER
//         PLAYCTRL ... EndOfPLAYCTRL
//     EndOfENVIRONMENT
//
// After ELEMENTS, an element is identified by its chapter and the number of its line there, from 0. The line of a
// relation contains source, destination and id, followed by whatever differs from the default: NOTACT, the number of
// the rule from 2 on, and its data (reldata.h). Relations that belong together follow the first one, between SUBREL and
// EndOfSUBREL.

// Finds the elements of a description by their numbers in it.
class ElementNumbers
{
  public:
    void add(int chapter, int number, int index);
    int find(int chapter, int number) const; // the element's index; -1: none

  private:
    std::vector<std::vector<int>> indexes;
};

void tellCutDescription(const char *path);
std::vector<std::string> includedScenes(const char *path); // with version; empty if it can't be read

// Reads the other scenes that a description lists. The first element of a sub-scene reads its description. Later
// elements with the same name copy its contents: the elements at once, the relations when the including scene is
// complete. False: a description was cut. Missing ones are left out.
bool expandSubScenes(VN_DbInfo *db, VN_ElemDict *dict, VN_RelDict *rd, int scene, int depth);
void relateCopiedSubScenes(VN_ElemDict *dict, VN_RelDict *rd, int scene);

// Writes elements, relations and display as in the description, to find out whether anything has changed. Leaves out
// what depends on the views and the frame. If an element was saved alone, the description on the disk still has its old
// version
void vn_describeTies(FILE *file, VN_ElemDict *dict);
