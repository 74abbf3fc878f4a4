// Undo for the appearance of things: settings of materials, textures, lights, the camera and the atmosphere, which
// textures exist, and which models and materials use them. Settings are copied when a command begins, and those that it
// changed go into its step.

#include <limits.h>
#include <string.h>

#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/particle.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/new_objects.h"
#include "core/model/history/scene_changes.h"
#include "core/model/history/state.h"
#include "core/model/history/ties.h"
#include "core/model/model.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"

using namespace history;

namespace
{

// ---- Settings

class MaterialSettings : public State
{
  public:
    // Copies the look of the material, not the whole material. `vn_materialTakeLook` reads its
    // first argument and writes its second.
    explicit MaterialSettings(__VN_Material *material) : material(material)
    {
        vn_materialTakeLook(material, &saved);
    }

    bool isIdle() const override
    {
        // Starts out empty like `saved`, so that fields which `vn_materialTakeLook` leaves alone
        // don't count as a difference in the comparison of bytes below.
        __VN_Material now{};
        // A material that isn't in the scene now counts as changed, so the state stays in its
        // step. `exchange` skips it unless the material is there again.
        if (!vn_elementOf(material))
            return false;
        vn_materialTakeLook(material, &now);
        return memcmp(&now, &saved, sizeof now) == 0;
    }

    bool exchange(Changes &) override
    {
        if (!vn_elementOf(material))
            return true;
        // The present look has to be read before the saved one overwrites it. It then becomes the
        // saved look, so that the same call works for undo and redo.
        __VN_Material now{};
        vn_materialTakeLook(material, &now);
        vn_materialTakeLook(&saved, material);
        saved = now;
        VN_materialSetDirty(material, VN_CHANGED_MATERIALS);
        return true;
    }

  private:
    // Not owned. The material may be deleted while this state exists, so `isIdle` and `exchange`
    // look up its element before they touch it.
    __VN_Material *material;
    __VN_Material saved{};
};

// Calls `visit` for the live elements of a chapter and skips those without data. An object with
// several elements is visited once for each of them.
template <class Visit>
void eachObject(VN_ChapKind kind, Visit visit)
{
    const VN_ElemList *list = vn_elemdictChapter(vn_currentDict(), VN_cid.id[kind]);
    for (const __VN_Elem *elem : vn_liveElements(list))
        if (elem->data)
            visit(*elem);
}

// Depth fading, layered fog and ambience
class Atmosphere : public State
{
  public:
    // `Values()` reads the present settings, so this compares the copy from the start with what is
    // set now.
    bool isIdle() const override { return saved == Values(); }
    bool exchange(Changes &) override
    {
        // The present values are read here, before the lines below overwrite the globals, and
        // become the saved state for the opposite direction.
        const Values former = std::exchange(saved, Values());
        VN_Fade &fade = VN_defaultControl.fade;
        VN_Fog &fog = VN_defaultControl.fog;
        // Assigns the pair to the two flags in the order in which `Values::active` read them:
        // first fade, then fog.
        std::tie(fade.fadactiv, fog.fogactiv) = former.active;
        for (size_t i = 0; i < former.numbers.size(); ++i)
            *fields[i] = former.numbers[i];
        return true;
    }

  private:
    // The one list of numbers that are saved, compared and restored. Reading and writing go
    // through the same index, so the order is free, and another float setting needs just its
    // address here. Flags of other types belong in `Values::active`.
    static constexpr float *fields[] = {
        &VN_defaultControl.fade.fdstrt,    &VN_defaultControl.fade.fdstop,  &VN_defaultControl.fade.fdtransp,
        &VN_defaultControl.fade.fdred,     &VN_defaultControl.fade.fdgreen, &VN_defaultControl.fade.fdblue,
        &VN_defaultControl.tracer.mrrefrr, &VN_defaultControl.fog.fodens,   &VN_defaultControl.fog.fobase,
        &VN_defaultControl.fog.fothick,    &VN_defaultControl.fog.fostrt,   &VN_defaultControl.fog.fostop,
        &VN_defaultControl.fog.fored,      &VN_defaultControl.fog.fogreen,  &VN_defaultControl.fog.foblue,
        &VN_defaultControl.ambiencr,       &VN_defaultControl.ambiencg,     &VN_defaultControl.ambiencb};
    // Constructing a `Values` takes a snapshot of the globals; there is no empty one.
    struct Values {
        Values()
        {
            std::transform(std::begin(fields), std::end(fields), numbers.begin(),
                           [](float *field) { return *field; });
        }
        std::pair<int16_t, int16_t> active = {VN_defaultControl.fade.fadactiv,
                                              VN_defaultControl.fog.fogactiv};
        // Sized by the table, so it grows along with it. `numbers[i]` belongs to `fields[i]`.
        std::array<float, std::size(fields)> numbers;
        bool operator==(const Values &) const = default;
    };
    Values saved;
};

// A null text and an empty one count as the same.
bool isSameText(const char *a, const char *b)
{
    return strcmp(a ? a : "", b ? b : "") == 0;
}

// Whether the scene is saved with the settings of its particle systems. The values in their dialog stay as the user
// typed them.
class ParticleUses : public State
{
  public:
    bool isIdle() const override { return saved == vn_particleStatus.UseCount; }
    bool exchange(Changes &) override
    {
        std::swap(saved, vn_particleStatus.UseCount);
        return true;
    }

  private:
    // Read when the state is constructed, so the state has to be made before the command changes
    // the count.
    int32_t saved = vn_particleStatus.UseCount;
};

// A texture's settings alone, without what belongs to one copy and what drawing and rendering compute
std::vector<char> settingsOf(__VN_LclMap texture)
{
    // The texture was passed by value, so clearing fields here doesn't touch the caller's. What
    // stays uncleared is what counts as a setting.
    const __VN_LclMap none{};
    // Both windows are arrays of four floats, so one size serves for both.
    for (float(__VN_LclMap::*field)[4] : {&__VN_LclMap::window, &__VN_LclMap::windowFrac})
        memcpy(texture.*field, none.*field, sizeof none.window);
    memcpy(texture.effectOn, none.effectOn, sizeof none.effectOn);
    memcpy(texture.renderAmount, none.renderAmount, sizeof none.renderAmount);
    texture.uFactor = texture.vFactor = texture.uOffsetFrac = texture.vOffsetFrac = 0;
    texture.uFlip = texture.vFlip = texture.uWrapWindow = texture.vWrapWindow = 0;
    texture.uWrap = texture.vWrap = 0; // they depend on the method
    texture.geo = texture.ctr = {};
    memcpy(texture.txtsup, none.txtsup, sizeof none.txtsup); // it depends on the rotation
    texture.glUpdate = 0;
    // Two copies may hold equal texts at different addresses, so the pointers say nothing.
    // `Kind2D::isSame` compares `picName` by its text instead.
    texture.picName = texture.name = texture.fileName = texture.frameName = nullptr;
    texture.mapEntry = nullptr;
    // A change of the shader alone therefore doesn't count as a change of settings, which fits
    // `TextureSettings::exchange`, where the texture keeps its shader.
    texture.shader = nullptr;
    texture.userData = nullptr;
    texture.boundMin = texture.boundMax = {};
    texture.boundKey = 0;
    texture.cylRadius = texture.sphRadius = 0;
    // Returned as bytes so that two textures can be compared with `==`.
    std::vector<char> bytes(sizeof texture);
    memcpy(bytes.data(), &texture, sizeof texture);
    return bytes;
}

// What differs between textures of two and of three dimensions
struct Kind2D {
    using Texture = __VN_LclMap;
    static constexpr VN_GrafType graf = VN_GRAF_TEXTURE2D;
    static constexpr VN_RelationType onModel = VN_REL_GLOBAL_TEXTURE2D, onMaterial = VN_REL_LOCAL_TEXTURE2D;
    static __VN_Elem *elementOf(Texture *texture) { return vn_elementOf(texture); }
    static void detach(Texture *texture) { vn_edTexture2DRemoveElem(texture); }
    static void dispose(Texture *texture) { VN_txt2dDispose(/*model=*/nullptr, &texture); }
    static void copyShader(Texture *texture) { VN_copyT2DShader(texture, texture->shader); }

    static Texture *copy(Texture *texture) { return VN_textureCopy(texture); }
    // A reference to the pointer itself, since `TextureSettings` also uses it to put the shader
    // back.
    static __VN_UDF *&shaderOf(Texture *texture) { return texture->shader; }
    // If the copy can't be made, the texture counts as changed and its saved state is kept.
    static bool isSame(Texture *texture, const Texture *saved)
    {
        Texture *now = copy(texture); // compared as a copy, like `saved`
        const bool same =
            now && isSameText(now->picName, saved->picName) && settingsOf(*now) == settingsOf(*saved);
        VN_txt2dDispose(/*model=*/nullptr, &now);
        return same;
    }
    // Also changes `from`, which can't serve as a saved state afterwards;
    // `TextureSettings::exchange` disposes of it right after.
    static void replaceSettings(Texture *texture, Texture *from)
    {
        // The texture keeps its own `glTexId` through the transfer, while `glUpdate` asks for a
        // full update with the new settings.
        from->glTexId = texture->glTexId;
        from->glUpdate = VN_UPDATE_ALL;
        // Done while the texture still has its former settings, since the transfer follows.
        VN_global2dMapRemove(&texture->mapEntry);
        VN_txt2dTransfer(from, texture, VN_SHADERCOPY_NONE);
        texture->glFlagA = from->glFlagA; // display settings, which other copies of a texture leave alone
        texture->glFlagB = from->glFlagB;
    }
    static void setDirty(Texture *texture) { VN_texture2DSetDirty(texture); }
};
// Offers the same functions as `Kind2D`, so that the templates below work with either. The shader
// is called `udf` here.
struct Kind3D {
    using Texture = __VN_Texture3D;
    static constexpr VN_GrafType graf = VN_GRAF_TEXTURE3D;
    static constexpr VN_RelationType onModel = VN_REL_GLOBAL_TEXTURE3D, onMaterial = VN_REL_LOCAL_TEXTURE3D;
    static __VN_Elem *elementOf(Texture *texture) { return vn_elementOf(texture); }
    static void detach(Texture *texture) { vn_edTexture3DRemoveElem(texture); }
    static void dispose(Texture *texture) { VN_txt3dFree(nullptr, texture); }
    static void copyShader(Texture *texture) { VN_copyT3DShader(texture, texture->udf); }

    static Texture *copy(Texture *texture) { return VN_texture3DCopy(texture); }
    static __VN_UDF *&shaderOf(Texture *texture) { return texture->udf; }
    static bool isSame(Texture *texture, const Texture *saved)
    {
        // Shallow copies, for the comparison only: clearing `udf` in them leaves the shaders of
        // the real textures alone. They own nothing and mustn't be disposed of.
        Texture now = *texture, then = *saved;
        now.udf = then.udf = nullptr; // textures with a shader never count as equal
        return vn_texture3DEqual(&now, &then);
    }
    static void replaceSettings(Texture *texture, Texture *from)
    {
        VN_txt3dTransfer(from, texture, VN_SHADERCOPY_NONE);
        // Comes after the transfer, so that it works with the new values.
        VN_updTxt3dTurb(texture);
    }
    static void setDirty(Texture *texture) { VN_texture3DSetDirty(texture); }
};

// Holds a full copy of the texture, which it owns. The texture itself belongs to the scene.
template <class Kind>
class TextureSettings : public State
{
    using Texture = typename Kind::Texture;

  public:
    explicit TextureSettings(Texture *texture) : texture(texture), saved(Kind::copy(texture)) {}
    ~TextureSettings() override
    {
        if (saved)
            Kind::dispose(saved);
    }

    bool isIdle() const override
    {
        // Without a copy there is nothing to restore, so the state may be dropped. A texture that
        // isn't in the scene counts as changed, and is never compared.
        return !saved || (Kind::elementOf(texture) && Kind::isSame(texture, saved));
    }

    bool exchange(Changes &) override
    {
        // The copy of the present settings comes first. If it fails, or the texture is gone,
        // nothing has been touched yet and the saved settings remain for a later replay.
        Texture *now = saved && Kind::elementOf(texture) ? Kind::copy(texture) : nullptr;
        if (!now)
            return true;
        // Its name, its shader and its display settings are kept.
        VN_strSet(&saved->name, texture->name);
        // The transfer copies no shader, so the pointer is remembered here and set again after it.
        __VN_UDF *shader = Kind::shaderOf(texture);
        // The present user data are taken off the texture before the transfer and freed after it,
        // unlike the name and the shader, which stay.
        __VN_UserNode *userData = std::exchange(texture->userData, nullptr);
        Kind::replaceSettings(texture, saved);
        VN_userDataDispose(&userData);
        Kind::shaderOf(texture) = shader;
        Kind::setDirty(texture);
        // `std::exchange` stores `now` first and hands the former copy to `dispose`, so `saved`
        // never points to a freed texture.
        Kind::dispose(std::exchange(saved, now));
        return true;
    }

  private:
    Texture *texture, *saved;
};

// ---- Models and materials that use a texture

struct TextureOwner {
    // Exactly one of the two pointers is set, and the methods choose by `model`.
    __VN_Model *model;       // null: a material uses the texture
    __VN_Material *material; // null: a model uses the texture itself
    // The default stands for the end of the list, as `addTexture` limits it to the length of the
    // list.
    int index = INT_MAX;     // in its list of 2D textures

    // To be checked before the other methods except `record`, as they follow the pointer.
    bool isThere() const
    {
        return model ? vn_elementOf(model) != nullptr : vn_elementOf(material) != nullptr;
    }
    // Serves as an identity to compare with the states of a step; it isn't followed, so the owner
    // may be gone.
    const void *record() const { return model ? static_cast<const void *>(model) : material; }
    // Both return references to the owner's own fields, so that `Textures::apply` can also set the
    // current texture.
    __VN_LclMap *&first() const { return model ? model->txt : material->texture2D; }
    __VN_LclMap *&current() const { return model ? model->gTxt : material->lastTexture2D; }

    void removeTexture(__VN_LclMap *texture) const
    {
        model ? VN_texture2Dgdisassociate(model, texture, VN_ACCEPT_MISSING)
              : VN_texture2Dldisassociate(material, texture, VN_ACCEPT_MISSING);
    }
    void removeTexture(__VN_Texture3D *texture) const
    {
        model ? VN_texture3Dgdisassociate(model, texture, VN_END_RELATION)
              : VN_texture3Dldisassociate(material, texture, VN_END_RELATION);
    }

    // Does nothing if the owner already has a solid texture. To replace one, remove it first, as
    // `Textures::apply` does.
    void addTexture(__VN_Texture3D *texture) const
    {
        if (!model) {
            if (!material->texture3D)
                vn_texture3Dlassociate(material, texture);
        } else if (!model->txt3D) { // its materials may come back later in the same step
            model->txt3D = texture;
            vn_modelMarkChanged(model, VN_CHANGED_TEXTURES);
            VN_edModelSetGTexture3D(model, texture);
        }
    }
    // Puts the texture at `index` by taking the whole list off and linking it again in the new
    // order. With the list A, B and index 1, adding T gives A, T, B.
    void addTexture(__VN_LclMap *texture) const
    {
        std::vector<__VN_LclMap *> chain;
        // Ends when the list is empty, so it relies on `removeTexture` taking the first texture
        // off the list.
        while (__VN_LclMap *each = first()) {
            chain.push_back(each);
            removeTexture(each);
        }
        // With two textures in the list and the default index, the minimum is 2, which appends the
        // texture.
        chain.insert(chain.begin() + std::min(index, int(chain.size())), texture);
        // The texture's relations may be there already, in front of the others.
        model ? VN_edModelRelaxGTexture2D(model, texture) : VN_edModelRelaxLTexture2D(material, texture);
        // The list and the relations are rebuilt in the same order, one texture after the other.
        for (__VN_LclMap *each : chain) {
            if (model)
                vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, each);
            else
                vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, each);
            model ? VN_edModelSetGTexture2D(model, each) : VN_edModelSetLTexture2D(material, each);
        }
        VN_texture2DSetDirty(texture);
    }
};

// All textures of a model or a material. They are saved together, since a material has room for one solid texture: the
// one that replaced it has to be removed first
class TextureSet : public State
{
  public:
    explicit TextureSet(const TextureOwner &owner) : owner(owner), saved(owner)
    {
        // Textures that the same command has made aren't part of the former state
        std::erase_if(saved.pictures, isNewObject);
        // Cleared for the same reason as the pictures above.
        if (saved.solid && isNewObject(saved.solid))
            saved.solid = nullptr;
    }

    // The order of the pictures and the current texture count too. The owner is checked first
    // because `Textures(owner)` reads its fields.
    bool isIdle() const override { return owner.isThere() && saved == Textures(owner); }
    bool exchange(Changes &) override
    {
        if (!owner.isThere())
            return true;
        // Reads the present textures before `apply` takes them off.
        const Textures former = std::exchange(saved, Textures(owner));
        former.apply(owner);
        return true;
    }
    // Lets `stepHoldsTextures` find this state, so that `TextureExistence` leaves the textures of
    // this owner to it.
    const void *textureOwner() const override { return owner.record(); }

  private:
    // Holds plain pointers and owns no texture. One that was deleted in between is skipped in
    // `apply`.
    struct Textures {
        explicit Textures(const TextureOwner &owner)
            : current(owner.current()), solid(owner.model ? owner.model->txt3D : owner.material->texture3D)
        {
            for (__VN_LclMap *each = owner.first(); each; each = each->next)
                pictures.push_back(each);
        }
        bool operator==(const Textures &) const = default;

        void apply(const TextureOwner &owner) const
        {
            // The list is emptied first, so that the saved textures can be appended in their old
            // order. `owner.index` keeps its default here.
            while (owner.first())
                owner.removeTexture(owner.first());
            for (__VN_LclMap *each : pictures)
                if (Kind2D::elementOf(each))
                    owner.addTexture(each);
            // The former current texture may have been skipped above, so it is set only if the
            // list really holds it.
            if (vn_textureChainHolds(owner.first(), current))
                owner.current() = current;
            // Read again, since the solid texture has to go before the saved one can be added:
            // `addTexture` leaves an occupied place alone.
            const Textures now(owner);
            if (now.solid)
                owner.removeTexture(now.solid);
            if (solid && Kind3D::elementOf(solid))
                owner.addTexture(solid);
        }

        std::vector<__VN_LclMap *> pictures;
        __VN_LclMap *current;
        __VN_Texture3D *solid;
    };

    TextureOwner owner;
    Textures saved;
};

// Counts from 0. If the texture isn't in the list, the result is the length of the list, which
// means the end for `addTexture`.
int indexIn(const __VN_LclMap *first, const __VN_LclMap *texture)
{
    int index = 0;
    for (; first && first != texture; first = first->next)
        ++index;
    return index;
}
// An owner has one solid texture at most, so there is no position. This overload lets `takeAway`
// treat both kinds alike.
int indexIn(const __VN_LclMap *, const __VN_Texture3D *)
{
    return 0;
}

// Finds the owners through the relations of the element, so it has to be called before these are
// removed. Their `index` is still the default.
template <class Kind>
std::vector<TextureOwner> ownersOf(const __VN_Elem *elem)
{
    std::vector<TextureOwner> owners;
    for (auto *model : vn_usersOf<__VN_Model>(elem, Kind::onModel, VN_CHAP_MODELS))
        owners.push_back({model, /*material=*/nullptr});
    for (auto *material : vn_usersOf<__VN_Material>(elem, Kind::onMaterial, VN_CHAP_MATERIALS))
        owners.push_back({/*model=*/nullptr, material});
    return owners;
}

// Moves a texture out of the scene and back in at the same address, so that pointers in other
// states stay valid. While the texture is out, this state owns it.
template <class Kind>
class TextureExistence : public State
{
    using Texture = typename Kind::Texture;

  public:
    // With `deleted`, constructing the state already takes the texture out of the scene. Otherwise
    // the texture stays, and the first undo takes it out.
    TextureExistence(Texture *texture, bool deleted) : texture(texture), wasMade(!deleted)
    {
        if (deleted)
            takeAway();
    }
    ~TextureExistence() override
    {
        // While the texture is in the scene, the scene owns it, and dropping the state must not
        // free it.
        if (isGone)
            Kind::dispose(texture);
    }

    // For a new texture, undo takes it away and redo puts it back; for a deleted one it is the
    // other way round. If something else has removed it, nothing happens.
    bool exchange(Changes &) override
    {
        if (isGone)
            putBack();
        else if (Kind::elementOf(texture))
            takeAway();
        return true;
    }
    const void *newObject() const override { return wasMade ? texture : nullptr; }

  private:
    void takeAway()
    {
        isGone = true;
        const __VN_Elem *elem = Kind::elementOf(texture);
        // Collected before the loops below, as the removals change the relations that this list
        // comes from.
        const std::vector<TextureOwner> all = ownersOf<Kind>(elem);
        for (TextureOwner owner : all) {
            // `owner` is a copy, and its position is noted while the texture is still in the list.
            owner.index = indexIn(owner.first(), texture);
            if (!stepHoldsTextures(owner.record())) // else its own state brings the texture back
                owners.push_back(owner);
        }
        // The ties are recorded while the texture still has its node. It may have none, and then
        // `ties` stays null.
        if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), texture, Kind::graf))
            ties = std::make_unique<Ties>(node);
        // Runs over all owners, also those whose textures another state restores, since none may
        // go on pointing to a texture outside the scene.
        for (const TextureOwner &owner : all) {
            const TemporaryValue unsaved(VN_historyActive, 1);
            owner.removeTexture(texture);
        }
        // Comes last, since the steps above need the element and the node.
        Kind::detach(texture);
    }

    void putBack()
    {
        isGone = false;
        {
            // Holds for the inner block only, so that the texture returns under its former name.
            const TemporaryValue keepsName(VN_uniqueNameFlag, 0);
            VN_graflistAddData(vn_currentGrafList(), texture, Kind::graf, VN_ADD_UNSELECTED);
        }
        Kind::copyShader(texture);
        // The texture is in the scene again by now, so relations to it can be made. Owners that
        // have been deleted since are skipped.
        for (const TextureOwner &owner : owners)
            if (owner.isThere())
                owner.addTexture(texture);
        if (ties)
            ties->restore();
        ties = nullptr;
        // `takeAway` appends to this list, so without clearing it the next undo or redo would add
        // the texture to its owners twice.
        owners.clear();
    }

    Texture *texture;
    bool isGone = false, wasMade;
    std::vector<TextureOwner> owners;
    std::unique_ptr<Ties> ties;
};

// Models and materials made by the same command are saved as a whole.
void saveTextureSet(const TextureOwner &owner)
{
    // Just the first call for an owner in a step saves anything: it holds the textures from before
    // the command, while a later state would hold an intermediate list.
    if (commandIsOpen() && records() && !isNewObject(owner.record()) && !stepHoldsTextures(owner.record()))
        save(std::make_unique<TextureSet>(owner));
}

// If this returns true, the texture is already out of the scene and belongs to the history, so the
// caller must not free it. If false, nothing was done and the deletion is left to the caller.
template <class Kind>
bool saveDelete(typename Kind::Texture *texture)
{
    if (!commandIsOpen() || !records() || isNewObject(texture) || !Kind::elementOf(texture))
        return false;
    // Comes before the deletion because the relations are still there. Undo goes backwards, so the
    // texture is back in the scene when these sets look for it. Owners made by the same command
    // get no set; `TextureExistence` remembers those itself.
    for (const TextureOwner &owner : ownersOf<Kind>(Kind::elementOf(texture)))
        saveTextureSet(owner);
    save(std::make_unique<TextureExistence<Kind>>(texture, /*deleted=*/true));
    return true;
}

} // namespace

// Makes a state for every setting, changed or not, and marks those that an effect drives. `isIdle`
// can later tell which ones the command left alone.
std::vector<Setting> history::copySettings()
{
    std::vector<Setting> settings;
    eachObject(VN_CHAP_MATERIALS, [&](const __VN_Elem &elem) {
        settings.push_back({std::make_unique<MaterialSettings>(vn_materialOf(&elem)), isOfEffect(&elem)});
    });
    eachObject(VN_CHAP_TEXTURES2D, [&](const __VN_Elem &elem) {
        settings.push_back(
            {std::make_unique<TextureSettings<Kind2D>>(vn_texture2DOf(&elem)), isOfEffect(&elem)});
    });
    eachObject(VN_CHAP_TEXTURES3D, [&](const __VN_Elem &elem) {
        settings.push_back(
            {std::make_unique<TextureSettings<Kind3D>>(vn_texture3DOf(&elem)), isOfEffect(&elem)});
    });
    for (const VN_ChapKind kind : {VN_CHAP_LIGHTS, VN_CHAP_CAMERAS}) {
        // Needs a pass of its own: if an effect drives just the second element of a light, the
        // first one must be marked as well. The set is new for each of the two chapters.
        std::set<const void *> drivenByEffect; // lights and cameras of which an effect drives any element
        eachObject(kind, [&](const __VN_Elem &elem) {
            if (isOfEffect(&elem))
                drivenByEffect.insert(elem.data);
        });
        eachObject(kind, [&](const __VN_Elem &elem) {
            // The copies are made from the node, so elements without one are left out.
            if (elem.grafNode && elem.grafNode->data)
                settings.push_back(
                    {kind == VN_CHAP_LIGHTS ? copyLight(elem.grafNode) : copyCamera(elem.grafNode),
                     drivenByEffect.count(elem.data) > 0});
        });
    }
    // The atmosphere has no element of its own, so the scene's element tells whether an effect
    // drives it.
    settings.push_back({std::make_unique<Atmosphere>(), isOfEffect(VN_edGetElemFromScene(nullptr))});
    settings.push_back({std::make_unique<ParticleUses>(), /*isOfEffect=*/false});
    settings.push_back({copyColours(), /*isOfEffect=*/false});
    settings.push_back({copyRenderSettings(), /*isOfEffect=*/false});
    return settings;
}

// Call it before the textures of the model change, as the state reads the list at once. Repeated
// calls in one command do no harm, since `saveTextureSet` ignores them.
void vn_modelSaveHistoryTextures(__VN_Model *model)
{
    saveTextureSet({model, /*material=*/nullptr});
}

void vn_materialSaveHistoryTextures(__VN_Material *material)
{
    saveTextureSet({/*model=*/nullptr, material});
}

bool vn_textureSaveHistoryDelete(__VN_LclMap *texture)
{
    return saveDelete<Kind2D>(texture);
}

bool vn_textureSaveHistoryDelete(__VN_Texture3D *texture)
{
    return saveDelete<Kind3D>(texture);
}

// Expects the node of a texture that is in the scene already. A node of any type other than
// `VN_GRAF_TEXTURE2D` is taken for a solid texture.
void history::saveNewTexture(__VN_GrafNode *node)
{
    if (node->type == VN_GRAF_TEXTURE2D)
        saveFirst(std::make_unique<TextureExistence<Kind2D>>(vn_texture2DOf(node), /*deleted=*/false));
    else
        saveFirst(std::make_unique<TextureExistence<Kind3D>>(vn_texture3DOf(node), /*deleted=*/false));
}
