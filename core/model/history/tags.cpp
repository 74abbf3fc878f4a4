// Undo for the tags of a model's points. The points don't change, so nothing that depends on them needs an update.

#include <memory>
#include <utility>
#include <vector>

#include "core/model/history/state.h"
#include "core/model/model.h"
#include "core/model/tag_points.h"

using namespace history;

namespace
{
class Tags : public State
{
  public:
    explicit Tags(const __VN_GrafNode *node) : object(node), saved(vn_tagsOf(vn_modelOf(node))) {}

    bool isIdle() const override
    {
        __VN_Model *model = object.model();
        return !model || vn_tagsOf(model) == saved;
    }

    bool exchange(Changes &) override
    {
        __VN_GrafNode *node = object.node();
        std::vector<bool> now = node ? vn_tagsOf(vn_modelOf(node)) : std::vector<bool>();
        if (now.size() != saved.size())
            return true;
        vn_tagPoints(node, saved, vn_TagOper::TAG);
        saved.flip();
        vn_tagPoints(node, saved, vn_TagOper::CLEAR);
        saved = std::move(now);
        return true;
    }

  private:
    Object object;
    std::vector<bool> saved; // one entry for each point
};
} // namespace

void vn_modelSaveHistoryTags(__VN_GrafNode *node)
{
    if (records() && vn_modelOf(node))
        save(std::make_unique<Tags>(node));
}
