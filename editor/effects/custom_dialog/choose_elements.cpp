// The buttons by which the user chooses elements for a text field. Their symbols are described in
// core/matter/udf/element_names.cpp.

#include <string_view>
#include <vector>

#include "core/dialog/value_dialog.h"
#include "core/matter/light/kinds.h"
#include "core/matter/light_types.h"
#include "core/matter/udf/element_names.h"
#include "core/system/textlist.h"
#include "editor/database/scenefile.h"
#include "editor/effects/custom_dialog/parts.h"

// Returns the kinds of lights in a symbol like "SELECT.lig.2.spot.sun", or all kinds if it names none.
static std::vector<VN_GrafType> offeredLights(std::string_view symbol)
{
    std::vector<VN_GrafType> all, named;
    for (int type = VN_LIGHT_POINT; vn_isLightType(type); ++type) {
        const vn_LightKind &kind = vn_lightKind(type);
        all.push_back(kind.node);
        if (symbol.find(kind.symbol) != symbol.npos)
            named.push_back(kind.node);
    }
    return named.empty() ? all : named;
}

void vn_cusChooseElements(__VN_Dialog *dialog, const VN_Scroll *button)
{
    const int chapter = VN_cusGetSelectArrayChapter(button->symbol);
    const auto *edit = vn_dataOf<VN_TextEdit>(dialog, vn_cusFieldOf(dialog, button));
    if (chapter < 0 || !edit)
        return;

    int isConfirmed = 0;
    VN_Textlist *list =
        VN_dialogSelectElements(chapter, offeredLights(button->symbol), edit->text, &isConfirmed);
    if (list && isConfirmed)
        vn_cusShowChosen(dialog, button, *list);
    VN_textListDispose(&list);
}
