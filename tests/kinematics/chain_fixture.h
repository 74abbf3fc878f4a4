#pragma once

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

// A chain without a scene: a root, joints with bones of these lengths, and an effector. The root is moved and turned;
// places are those in its axes
class Chain
{
  public:
    Chain(const std::vector<float> &bones, bool spatial)
    {
        add(VN_MODELTYPE_NULL, VN_ALGO_CHAIN, {});
        VN_invKinRootAllocate(root()->invKin, int(bones.size()), spatial);
        float before = 0;
        for (const float bone : bones) {
            add(VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, {before, 0, 0});
            before = bone;
        }
        add(VN_MODELTYPE_NULL, VN_ALGO_EFFECTOR, {before, 0, 0});
        root()->trans = {3, -5, 2};
        root()->vrot = {0.4f, -0.7f, 1.1f};
        VN_modelUpdateSonState(/*father=*/nullptr, root(), VN_WITH_SUBTREE);
    }
    ~Chain() { VN_modelDispose(&models[0], VN_WITHOUT_BROTHERS); }
    Chain(const Chain &) = delete;

    __VN_Model *root() const { return models.front(); }
    __VN_Model *effector() const { return models.back(); }
    __VN_Model *joint(size_t i) const { return models[i + 1]; }
    VN_Vector place(size_t i) const { return vn_pointToModel(root(), joint(i)->gtrs); }
    size_t count() const { return models.size() - 2; }
    VN_Vector end() const { return vn_pointToModel(root(), effector()->gtrs); }

    // For tests that compare with places and directions of the world
    void standAtOrigin()
    {
        root()->trans = root()->vrot = {};
        VN_modelUpdateSonState(/*father=*/nullptr, root(), VN_WITH_SUBTREE);
    }

    void bend(const std::vector<VN_Vector> &angles)
    {
        for (size_t i = 0; i < count(); ++i)
            VN_modelSafeSetRotation(joint(i), &angles[i], VN_IN_FATHER, VN_WHOLE_BRANCH, /*centre=*/0);
        VN_modelUpdateSonState(/*father=*/nullptr, root(), VN_WITH_SUBTREE);
    }

    // Moves the effector towards the goal and returns the remaining distance
    float reach(VN_Vector goal)
    {
        VN_modelSolveInvKin(effector(), vn_pointToWorld(root(), goal), /*time=*/0);
        return length(end() - goal);
    }

  private:
    void add(VN_ModelType type, VN_AlgoType role, VN_Vector position)
    {
        __VN_Model *model = VN_modelAllocate("part");
        model->type = type;
        model->role = role;
        model->trans = position;
        model->invKin = VN_invKinAllocate();
        if (!models.empty())
            VN_modelCreateParentship(models.back(), model);
        models.push_back(model);
    }

    std::vector<__VN_Model *> models;
};

// Random numbers that are the same in each run
class Dice
{
  public:
    explicit Dice(unsigned seed) : numbers(seed) {}

    float between(float low, float high) { return std::uniform_real_distribution<float>(low, high)(numbers); }
    int upTo(int most) { return std::uniform_int_distribution<int>(0, most)(numbers); }
    VN_Vector vector(float size)
    {
        return {between(-size, size), between(-size, size), between(-size, size)};
    }

  private:
    std::mt19937 numbers;
};
