#include "core/model/history/kept_curves.h"

#include <algorithm>
#include <string.h>

#include "core/anim/path/path_item.h"
#include "core/database/reldict.h"
#include "core/model/history/curves_of_element.h"

using namespace history;

static uint64_t mixed(uint64_t sum, uint64_t word)
{
    sum = (sum ^ word) * 0x9e3779b97f4a7c15;
    return sum ^ (sum >> 32);
}

template <class A, class B>
static uint64_t mixed(uint64_t sum, A a, B b)
{
    static_assert(sizeof a + sizeof b <= sizeof(uint64_t));
    uint64_t word = 0;
    memcpy(&word, &a, sizeof a);
    memcpy(reinterpret_cast<char *>(&word) + sizeof a, &b, sizeof b);
    return mixed(sum, word);
}

// As files have it: without selected keys, the range in which it is read, and what evaluations remember
static uint64_t digestOf(const fcurve *curve, uint64_t sum)
{
    sum = mixed(sum, curve->type, curve->nbKeys);
    sum = mixed(sum, curve->preExtrap | curve->postExtrap << 16, curve->flags | curve->interp << 16);
    for (const VN_Fcvkey *key = curve->keys, *end = key + curve->nbKeys; key < end; ++key) {
        sum = mixed(sum, key->time, key->value);
        sum = mixed(sum, key->rightSlope, key->leftSlope);
        const int kind = key->keyType & ~VN_KEY_HIGHLIGHT; // which is the present frame's
        sum = mixed(sum, key->slopeFlags | key->interp << 16, kind);
        sum = mixed(sum, vn_fkeyType(*key) == VN_KEY_PATH ? key->pathPoint : -1, int(key->spare));
    }
    return sum;
}

uint64_t KeptCurves::digestOf(const __VN_Elem *elem)
{
    uint64_t sum = 0;
    eachCurve(elem, [&](const VN_ARelation &relation, const fcurve *curve) {
        sum = ::digestOf(curve, mixed(sum, uint64_t(relation.id))) | 1;
    });
    return sum;
}

std::shared_ptr<const KeptCurves> KeptCurves::of(const __VN_Elem *elem)
{
    const uint64_t digest = digestOf(elem);
    if (digest == 0)
        return nullptr;
    auto kept = std::make_shared<KeptCurves>();
    kept->digest = digest;
    eachCurve(elem, [&](const VN_ARelation &, const fcurve *curve) { kept->copies.emplace_back(curve); });
    return kept;
}

// Whether it comes and goes with nothing else: the timing of a path does, while the path stays.
static bool isOwn(const fcurve *curve, const __VN_Elem *elem)
{
    int relation = -1, rule, serial;
    VN_fcvGetRelInfo(curve->type, &relation, &rule, &serial);
    return standsAlone(curve) ||
           (vn_pathKindOfRelation(relation) &&
            !vn_relatedElems(vn_currentDict(), elem, 1, VN_RELGR_TRANSFO, relation, VN_cid.id[VN_CHAP_MODELS])
                 .empty());
}

void KeptCurves::give(const KeptCurves *curves, __VN_Elem *elem, int chapter)
{
    std::vector<fcurve *> present;
    eachCurve(elem, [&](const VN_ARelation &, fcurve *curve) { present.push_back(curve); });

    for (size_t i = 0; curves && i < curves->copies.size(); ++i) {
        CurveCopy copy = curves->copies[i];
        if (!copy)
            continue;
        const auto own = std::find_if(present.begin(), present.end(),
                                      [&](const fcurve *curve) { return curve->type == copy.get()->type; });
        if (own == present.end()) {
            if (isOwn(copy.get(), elem))
                giveCurve(copy, elem, chapter);
            continue;
        }
        if (::digestOf(copy.get(), 0) != ::digestOf(*own, 0))
            copy.exchange(*own);
        present.erase(own);
    }
    for (fcurve *curve : present)
        if (isOwn(curve, elem))
            vn_edFcvRemoveCurve(elem->data, chapter, curve);

    // Those of weights are known by their numbers.
    if (chapter == VN_cid.id[VN_CHAP_SHAPES])
        VN_updateWeightFcvNames(elem, VN_RELGR_PARAM, VN_ATTR_SHAPE_WEIGHTS);
    else if (chapter == VN_cid.id[VN_CHAP_CLUSTERS])
        VN_updateWeightFcvNames(elem, VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS);
}
