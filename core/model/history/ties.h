#pragma once

#include <optional>
#include <set>
#include <vector>

#include "core/database/file_name.h"
#include "core/model/history/formula.h"
#include "core/model/history/relations.h"
#include "core/model/history/state.h"
#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Material;
struct __VN_UDF;
struct wave_list_struct;
class vn_KeptEffect;

namespace history
{

// What ties an object and all below it to the rest of the scene: its animation, constraints of which it is a part,
// expressions that drive or read it, paths, deformations, the lights that are restricted to it, its shaders. All these
// ties end when the object is deleted
class Ties
{
  public:
    explicit Ties(__VN_GrafNode *node);
    ~Ties();
    Ties(const Ties &) = delete;

    void restoreLooks(__VN_GrafNode *node) const; // colours and display states
    void restoreShaders(__VN_Model *root);        // before the elements come back
    void restoreShaders(__VN_Material *material); // before the material comes back
    void restore();                               // after the elements came back

  private:
    // Names and colour of an element that is deleted before its object. Undo makes a new element, which would otherwise
    // get a new name because a file has the old one
    struct File {
        explicit File(const __VN_Elem *elem);
        void restore(__VN_Elem *elem) const;

        vn_FileName names;
        int isNew;
        std::optional<int> colour; // of its node
    };
    struct Curve {
        RelationEnd owner;
        SwitchedCurve copy;
        File file; // the file that holds the curves of the hierarchy
    };
    // A shader of a material or texture, which may be deleted before the object comes back
    struct Shader {
        const void *owner;
        int number;
        __VN_UDF *copy;
    };

    struct WaveTransformation {
        wave_list_struct *wave;
        VN_Vector scaling, rotation, translation;
    };

    struct Look {
        const void *object;
        int type, colour, display;
    };

    void collect(__VN_Elem *elem, int chapter);
    void collectCurves(__VN_Elem *elem, int chapter, int relation);
    void collectFollower(__VN_Elem *other, int chapter, int id, const __VN_Elem *elem, int ownChapter);
    void collectFormulas(__VN_Elem *elem, int chapter);
    void collectInside(__VN_GrafNode *node);
    void collectShader(const void *owner, int number, __VN_UDF *shader);
    void collectFile(int chapter, void *object);
    void collectPart(int chapter, void *object);
    void collectFiles(__VN_Material *material);
    void restoreShader(const void *owner, int number, __VN_UDF *&slot);
    void renewPointers() const;

    std::set<std::pair<int, int>> members; // chapter and index of the deleted elements
    Relations relations;
    std::vector<Curve> curves;
    std::vector<Shader> shaders;
    std::vector<std::pair<RelationEnd, File>> files; // of materials, textures and waves, and parts of models
    std::vector<__VN_Model *> shaped;                // models whose shapes had an element
    std::vector<WaveTransformation> waves; // in the axes of their model, which they lose with the model
    std::vector<Formula> formulas;
    std::set<int> unreadFormulas; // elements of expressions whose file can't be read here, and of that file
    std::vector<Look> looks;
    std::vector<std::unique_ptr<State>> inside;          // shapes and clusters of the models
    std::vector<std::unique_ptr<vn_KeptEffect>> effects; // of icons
};

} // namespace history
