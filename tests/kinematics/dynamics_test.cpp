/*
 * Checks how models become bodies: how they are weighed, how joints are linked to chains, how
 * constraints are kept in order, and which parts of a hierarchy may carry physical properties. A
 * single part has its own values in phyProps, while chnVars at the top holds the sums for the
 * whole body. Where a test changes geometry or contact kind after the first measurement, it asks
 * for an update before it compares.
 */
#include "tests/kinematics/dynamics_scene.h"

#include "core/deform/lattice.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/duplicate.h"
#include "core/model/parenting.h"

class Dynamics : public DynamicsScene
{
};

// --- mass

TEST_F(Dynamics, SolidsWeighWhatTheirGeometryHolds)
{
    const VN_Vector side = {2, 4, 6};
    // About one axis, a box has the inertia mass / 12 times the sum of the other two squared
    // sides, here 48 / 12 * (16 + 36) = 208 about X. The ball's tensor is that of a full box with
    // side 4 and mass 64, 64 / 12 * 32 = 170.7, although its own mass is 33.4. The sheet of 10 by
    // 10 weighs 0.5, as if it were 0.005 thick.
    const struct {
        const char *name;
        __VN_Model *model;
        float mass;
        VN_Vector centre, inertia; // the inertia of the bounding box about this centre
    } cases[] = {
        {"box", cube("box", side, {}), 48, {0, 0, 0}, {208, 160, 80}},
        {"box beside its origin",
         solid("beside", VN_MODELTYPE_MESH, VN_meshCube(side, {}), {}),
         48,
         {1, 2, 3},
         {208, 160, 80}},
        {"ball",
         solid("ball", VN_MODELTYPE_MESH, VN_meshSphere(2, 64, 64), {}),
         33.4f,
         {0, 0, 0},
         {170.7f, 170.7f, 170.7f}},
        {"sheet, which counts as a thin box",
         solid("sheet", VN_MODELTYPE_MESH, VN_meshGrid(1, 1, 10, 10), {}),
         0.5f,
         {0, 0, 0},
         {4.17f, 8.33f, 4.17f}},
    };
    for (const auto &[name, model, mass, centre, inertia] : cases) {
        body(model);
        const __VN_DynaChnVars &chain = *model->chnVars;
        EXPECT_NEAR(mass, chain.mass, mass * 0.01f) << name;
        EXPECT_TRUE(near(centre, chain.cdm, 0.02f)) << name;
        const VN_Vector actual = {chain.inertieCdm[0][0], chain.inertieCdm[1][1], chain.inertieCdm[2][2]};
        EXPECT_TRUE(near(inertia, actual, length(inertia) * 0.01f)) << name;
    }
}

TEST_F(Dynamics, ASurfaceWeighsTheSameHoweverFinelyItIsDrawn)
{
    VN_Patch *patch = VN_patchSphere(2, 8, 8, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL);
    VN_NurbsSrf *surface = VN_nurbsSphere(2, 8, 8, 4, 4);
    __VN_Model *balls[] = {solid("patch", VN_MODELTYPE_PATCH, patch, {}),
                           solid("surface", VN_MODELTYPE_NURBS_SURFACE, surface, {})};
    for (__VN_Model *ball : balls) {
        patch->uStep = surface->vNoStep = 3;
        const float mass = body(ball)->chnVars->mass;
        EXPECT_NEAR(33.5f, mass, 6) << ball->name;
        patch->uStep = surface->vNoStep = 12;
        VN_dynaGeometryUpdate(ball);
        // Compared exactly, because the drawing steps must have no influence at all on the
        // measurement.
        EXPECT_EQ(mass, ball->chnVars->mass) << ball->name;
    }
    // Measuring must leave the drawing steps as they were set.
    EXPECT_EQ(12, patch->uStep);
    EXPECT_EQ(12, surface->vNoStep);
}

// The father's lattice doesn't change the shape, so mass and bounding box must stay the same.
TEST_F(Dynamics, BodiesBelowALatticeWeighAndMeetWhereTheyAre)
{
    __VN_Model *father = cube("father", {1, 1, 1}, {10, 0, 0});
    __VN_Model *model = body(cube("model", {2, 4, 2}, {5, 1, 0}, father));
    __VN_Model *ground = cube("ground", {8, 1, 8}, {5, -3, 0}, father);
    vn_dynaConstraintLink(model, VN_DYNCONS_OBSTACLE, ground, VN_OBSTACLE_BOX);
    const float mass = model->phyProps->mass;
    const VN_Vector corner = ground->bmax;

    // One cell with linear interpolation reproduces each point as long as no point of the lattice
    // is moved.
    const int cells[] = {1, 1, 1};
    const VN_LatInterp linear[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    vn_modelPutIntoLattice(father, /*branch=*/true, vn_latticeAround(father, /*branch=*/true, cells, linear));
    VN_modelUpdateDependency(father, /*dep=*/nullptr);
    // Without this link the lattice wouldn't act on the model, and the checks below would prove
    // nothing.
    ASSERT_EQ(model->latdep, father);
    VN_dynachnGeometryUpdate(model);
    VN_dynachnObstacleBoundingUpdate(model);
    EXPECT_NEAR(model->phyProps->mass, mass, 0.001f);
    EXPECT_TRUE(near(model->phyProps->cdm, {0, 0, 0}));
    EXPECT_TRUE(near(ground->bmax, corner));
    EXPECT_EQ(ground->latdep, father);
}

TEST_F(Dynamics, WhatHangsBelowABodyBelongsToItsWeight)
{
    __VN_Model *top = cube("top", {2, 2, 2}, {5, 0, 0});
    __VN_Model *arm = cube("arm", {1, 4, 2}, {6, 0, 0}, top);
    // Turns the long side of 4 from Y to X. The state was already computed in solid(), so it has
    // to be updated after this.
    arm->vrot = {0, 0, float(M_PI / 2)};
    VN_modelUpdateSonState(top, arm, VN_MODEL_ALONE);
    arm->phyProps = VN_dynamatterAllocate();
    arm->phyProps->density = 3;
    cube("dress", {9, 9, 9}, {0, 3, 0}, top); // has no physical properties

    const __VN_DynaChnVars &chain = *body(top)->chnVars;
    // The top weighs 8 and the arm 1 * 4 * 2 * 3 = 24. Their common centre is at 24 * 6 / 32 =
    // 4.5.
    EXPECT_FLOAT_EQ(32, chain.mass);
    EXPECT_TRUE(near({4.5f, 0, 0}, chain.cdm));
    // The arm has 24 / 12 * (1 + 4) = 10 about X and 24 / 12 * (16 + 4) = 40 about Y. The
    // distances of both parts from the common centre add 8 * 20.25 + 24 * 2.25 = 216 across the
    // line, and moving the axis to the origin of the body adds another 32 * 20.25 = 648.
    const float cube = 8 * 4 / 6.0f, apart = 8 * 4.5f * 4.5f + 24 * 1.5f * 1.5f;
    EXPECT_NEAR(cube + 10, chain.inertieCdm[0][0], 0.1f);
    EXPECT_NEAR(cube + 40 + apart, chain.inertieCdm[1][1], 0.1f);
    EXPECT_NEAR(cube + 40 + apart + 32 * 4.5f * 4.5f, chain.inertie[1][1], 0.1f);
}

// Two balls on a line, which touch as spheres
TEST_F(Dynamics, ADumbbellTurnsHeavilyAcrossItsLength)
{
    __VN_Model *first = solid("first", VN_MODELTYPE_MESH, VN_meshSphere(1, 64, 64), {}),
               *second = solid("second", VN_MODELTYPE_MESH, VN_meshSphere(1, 64, 64), {6, 0, 0}, first);
    second->phyProps = VN_dynamatterAllocate();
    second->phyProps->density = 1;
    // The kind is set for the whole and for each part, but only after body() has measured them, so
    // another update follows.
    body(first)->chnVars->contactKind = VN_CONTACTKIND_SPHERE;
    for (__VN_Model *ball : {first, second})
        ball->phyProps->contactKind = VN_CONTACTKIND_SPHERE;
    VN_dynachnGeometryUpdate(first);
    const __VN_DynaChnVars &chain = *first->chnVars;
    // A ball of radius 1 has 2/5 of its mass as inertia. Across the line each ball adds mass * 3 *
    // 3, since the common centre is halfway along the 6.
    const float ball = chain.mass / 2, along = 2 * 0.4f * ball, across = along + 2 * ball * 3 * 3;
    EXPECT_TRUE(near({3, 0, 0}, chain.cdm, 0.01f));
    EXPECT_TRUE(near({along, across, across},
                     {chain.inertieCdm[0][0], chain.inertieCdm[1][1], chain.inertieCdm[2][2]}, 0.5f));
}

TEST_F(Dynamics, BodiesInAGroupWeighThemselvesAlone)
{
    __VN_Model *group = show("group"), *inner = show("inner"), *part = cube("part", {1, 1, 1}, {0, 5, 0});
    part->phyProps = VN_dynamatterAllocate(); // belongs to the body before it
    part->phyProps->density = 1;
    __VN_Model *bodies[] = {body(cube("body", {2, 2, 2}, {})), body(cube("body", {2, 2, 2}, {5, 0, 0})),
                            body(cube("body", {2, 2, 2}, {9, 0, 0}))};
    const auto nodeOf = [this](__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); };
    VN_modelCreateParent(nodeOf(inner), nodeOf(bodies[2]), VN_KEEP_SELECTION);
    // The order counts: the part follows bodies[1] and so adds its 1 to the 8 of that body, not to
    // bodies[0].
    for (__VN_Model *each : {bodies[0], bodies[1], part, inner})
        VN_modelCreateParent(nodeOf(group), nodeOf(each), VN_KEEP_SELECTION);
    for (__VN_Model *each : bodies)
        VN_dynachnGeometryUpdate(each);
    EXPECT_FLOAT_EQ(8, bodies[0]->chnVars->mass);
    EXPECT_FLOAT_EQ(9, bodies[1]->chnVars->mass);

    // The part stays behind in the group, and the cut itself has the body weighed again, without
    // an update from here.
    EXPECT_EQ(1, VN_modelCut(nodeOf(bodies[1]), /*reason=*/nullptr));
    EXPECT_FLOAT_EQ(8, bodies[1]->chnVars->mass);
    EXPECT_TRUE(near({}, bodies[1]->chnVars->cdm));
}

TEST_F(Dynamics, AJointWeighsWhatItsBodyDoes)
{
    __VN_Model *joint = show("joint"), *next = newModel("next", joint);
    // The bone reaches from the joint to this one, so it is 3 long with its middle at 1.5. Across
    // it the inertia is 0.6 / 12 * (9 + 1) = 0.5, along it 0.6 / 12 * (1 + 1) = 0.1, which is
    // raised to 0.5.
    next->trans = {3, 0, 0};
    joint->type = next->type = VN_MODELTYPE_JOINT;
    joint->phyProps = VN_dynamatterAllocate();

    // Measures the joint anew. The last value is the inertia about the joint itself, which adds
    // mass * middle * middle to that at the centre, as in 0.5 + 0.6 * 2.25 = 1.85.
    const auto expect = [=](float mass, float middle, VN_Vector atCentre, float acrossAtJoint) {
        VN_dynaGeometryUpdate(joint);
        const __VN_DynaMatterInfo &matter = *joint->phyProps;
        const float(*tensor)[3] = matter.inertieCdm;
        EXPECT_NEAR(mass, matter.mass, 0.001f);
        EXPECT_TRUE(near({middle, 0, 0}, matter.cdm));
        EXPECT_TRUE(near(atCentre, {tensor[0][0], tensor[1][1], tensor[2][2]}, 0.02f));
        EXPECT_NEAR(acrossAtJoint, matter.inertie[1][1], 0.02f);
    };
    // Without a body, a joint counts as a bone with a thickness of 1. No value of its tensor is below 0.5
    expect(0.6f, 1.5f, {0.5f, 0.5f, 0.5f}, 1.85f);

    // A rod that was modelled upright and lies along the bone
    __VN_Model *rod = cube("rod", {1, 8, 1}, {4, 0, 0}, joint);
    rod->vrot = {0, 0, float(M_PI / 2)};
    VN_modelUpdateSonState(joint, rod, VN_MODEL_ALONE);
    rod->phyProps = VN_dynamatterAllocate();
    rod->phyProps->density = 1;
    // Now the rod counts instead of the bone: 8 / 12 * (1 + 1) = 1.33 along it and 8 / 12 * (64 +
    // 1) = 43.33 across, with 8 * 4 * 4 = 128 more about the joint.
    expect(8, 4, {1.33f, 43.33f, 43.33f}, 171.33f);

    // If the chain touches as a sphere, it also turns like one.
    joint->chnVars = VN_dynachnvarAllocate(/*posLock=*/1);
    joint->chnVars->contactKind = VN_CONTACTKIND_SPHERE;
    // The sphere reaches to the corners of the rod. Its squared radius is (64 + 1 + 1) / 4 = 16.5,
    // which gives 2/5 * 8 * 16.5 = 52.8 about each axis.
    expect(8, 4, {52.8f, 52.8f, 52.8f}, 180.8f);
}

// --- roles and bodies

TEST_F(Dynamics, AChainListsAllItsJointsAndSwitchesThemTogether)
{
    // The hierarchy is root - a - b - d, with c beside b, and an effector below c
    __VN_Model *root = show("root"), *a = newModel("a", root), *b = newModel("b", a), *c = newModel("c", a),
               *d = newModel("d", b), *end = newModel("end", c);
    for (__VN_Model *joint : {a, b, c, d})
        joint->type = VN_MODELTYPE_JOINT;
    for (__VN_Model *part : {root, a, b, c, d})
        part->role = VN_ALGO_CHAIN;
    end->role = VN_ALGO_EFFECTOR;

    VN_dynachnSetChnListPtrs(root);
    std::string order;
    for (const __VN_Model *joint = a; joint; joint = joint->nextJnt)
        order += joint->name;
    // Joints are listed level by level, so c comes before d. The previous joint in the list
    // therefore needn't be the parent, which parentJnt holds.
    EXPECT_EQ("abcd", order);
    EXPECT_EQ(d, root->lastJnt);
    EXPECT_EQ(a, c->jntVars->parentJnt);
    EXPECT_EQ(b, d->jntVars->parentJnt);

    VN_dynaAlgoTypeSet(root, VN_ROLE_DYNAMIC);
    for (const __VN_Model *part : {root, a, b, c, d})
        EXPECT_EQ(VN_ALGO_DYN_CHAIN, part->role) << part->name;
    EXPECT_EQ(VN_ALGO_EFFECTOR, end->role);

    // What stops a joint is measured as it is now.
    __VN_Model *ground = cube("ground", {2, 2, 2}, {});
    vn_dynaConstraintLink(d, VN_DYNCONS_OBSTACLE, ground, VN_OBSTACLE_BOX);
    auto *mesh = static_cast<VN_Mesh *>(ground->definition);
    // The stored bounding box knows nothing of this change until the update. The obstacle is tied
    // to d, but the update starts at the root and has to find it through the joints.
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position *= 5;
    VN_dynachnObstacleBoundingUpdate(root);
    EXPECT_TRUE(near({5, 5, 5}, ground->bmax));

    // Without joints, the chain can't be simulated.
    VN_modelDispose(&a, VN_WITHOUT_BROTHERS);
    VN_dynachnSetChnListPtrs(root);
    EXPECT_EQ(nullptr, root->lastJnt);
    VN_dynaAlgoTypeSet(root, VN_ROLE_KINEMATIC);
    EXPECT_EQ(VN_ALGO_CHAIN, root->role);
}

TEST_F(Dynamics, OnlySolidsBecomeDynamicModels)
{
    __VN_Model *box = cube("box", {1, 1, 1}, {}), *group = show("group");
    for (__VN_Model *model : {box, group})
        VN_dynaAlgoTypeSet(model, VN_ROLE_DYNAMIC);
    EXPECT_EQ(VN_ALGO_DYN_MODEL, box->role);
    EXPECT_EQ(VN_ALGO_NONE, group->role);
}

TEST_F(Dynamics, ACopyHasTheSamePropertiesButNoSimulation)
{
    __VN_Model *box = body(cube("box", {1, 2, 3}, {}));
    box->role = VN_ALGO_DYN_MODEL;
    box->phyProps->elast = 0.9f;
    box->jntInfo->friction[1] = 7;
    box->chnVars->windType = VN_WIND_ON_POLYGONS;
    // Unlike the settings above, this belongs to the original's own simulation, so the copy must
    // start with 0.
    box->chnVars->simExist = 1;

    __VN_Model *copy = VN_modelCopyNode(box, VN_SINGLE_COPY);
    // The fixture lists the copy only while it exists. It has to be the last entry when pop_back()
    // removes it below.
    models.push_back(copy);
    EXPECT_EQ(VN_ALGO_NONE, copy->role);
    EXPECT_FLOAT_EQ(0.9f, copy->phyProps->elast);
    EXPECT_FLOAT_EQ(6, copy->phyProps->mass);
    EXPECT_FLOAT_EQ(7, copy->jntInfo->friction[1]);
    EXPECT_EQ(VN_WIND_ON_POLYGONS, copy->chnVars->windType);
    EXPECT_EQ(0, copy->chnVars->simExist);
    EXPECT_EQ(1, box->chnVars->simExist);
    VN_modelDispose(&copy, VN_WITHOUT_BROTHERS);
    models.pop_back();
}

// --- constraints

TEST_F(Dynamics, ConstraintsActInTheOrderOfTheirKinds)
{
    __VN_Model *owner = show("owner"), *other = show("other");
    // The list takes over an entry that it accepts. A refused one still belongs to the caller and
    // is freed here.
    const auto add = [&](int type, __VN_Model *model, bool checkDuplicate = false) {
        __VN_DynaConstrInfo *entry = VN_conslistConstrAllocate(type, /*priority=*/-1, model);
        if (VN_conslistAddConstraint(owner, entry, checkDuplicate))
            return true;
        vn_conslistConstrFree(entry);
        return false;
    };
    const auto types = [&] {
        std::string text;
        for (const __VN_DynaConstrInfo *entry = owner->consList; entry; entry = entry->next)
            text += std::to_string(entry->type) + " ";
        return text;
    };

    // Added in mixed order, with wind twice. Without checkDuplicate a second entry for the same
    // model is accepted, while the nail below is refused because of the check.
    for (const int type : {VN_DYNCONS_DEF_GRAVITY, VN_DYNCONS_GRAVITY, VN_DYNCONS_WIND, VN_DYNCONS_NAIL,
                           VN_DYNCONS_FORCE, VN_DYNCONS_FAN, VN_DYNCONS_OBSTACLE, VN_DYNCONS_WIND})
        add(type, other);
    EXPECT_EQ("9 7 13 6 6 4 0 10 ", types()); // as in VN_DynaConsType
    EXPECT_FALSE(add(VN_DYNCONS_NAIL, other, true));

    VN_conslistDispose(owner, VN_ONLY_TYPE, VN_DYNCONS_WIND);
    EXPECT_EQ("9 7 13 4 0 10 ", types());

    // A deleted constraint doesn't act any more.
    __VN_Model *nail = VN_modelAllocate("nail");
    add(VN_DYNCONS_NAIL, nail);
    EXPECT_NE(nullptr, nail->kineInfo);
    VN_modelDispose(&nail, VN_WITHOUT_BROTHERS);
    // Only the entry whose model was deleted goes. The nail on the other model stays, so one 4 is
    // left.
    VN_modeldynaConstrListClean(owner);
    EXPECT_EQ("9 7 13 4 0 10 ", types());
}

TEST_F(Dynamics, BodiesAreTiedToTheOneGravityOfTheScene)
{
    __VN_Model *first = body(cube("first", {1, 1, 1}, {})), *second = body(cube("second", {1, 1, 1}, {}));
    // body() has made this link already, so a second call must not add another entry.
    VN_dynaLinkRootToGravity(first);

    ASSERT_NE(nullptr, first->consList);
    EXPECT_EQ(nullptr, first->consList->next);
    __VN_Model *gravity = first->consList->model;
    EXPECT_EQ(gravity, second->consList->model);
    EXPECT_EQ("801 defgrav1", relations(vn_elementOf(first)));
    EXPECT_TRUE(
        near({0, -910, 0}, vn_constraintDirection(gravity, /*axes=*/nullptr, /*axis=*/1, /*scaled=*/true)));
    EXPECT_NE(gravity, VN_dynaConstraintGet(VN_DYNCONS_GRAVITY, /*select=*/0));

    // The tie is kept both in the list of constraints and in the relations, and it must vanish
    // from both.
    VN_dynaConstraintRelaxFromData(first, gravity);
    EXPECT_EQ(nullptr, first->consList);
    EXPECT_EQ("", relations(vn_elementOf(first)));
}

// --- properties in hierarchies

TEST_F(Dynamics, PropertiesGoToSolidsUnderSolids)
{
    __VN_Model *top = cube("top", {2, 2, 2}, {}), *arm = cube("arm", {1, 1, 1}, {}, top),
               *hand = cube("hand", {1, 1, 1}, {}, arm), *group = show("group"),
               *inGroup = cube("in_group", {1, 1, 1}, {}, group);
    // The order of the cases matters, because an accepted model gets its properties at once. The
    // arm is refused until the top has them, and the hand until the arm has them. The cube in the
    // group is refused because its father isn't a solid.
    const struct {
        __VN_Model *model;
        int accepted;
    } cases[] = {{arm, 0}, {group, 0}, {inGroup, 0}, {top, 1}, {hand, 0}, {arm, 1}, {hand, 1}};
    for (const auto &[model, accepted] : cases)
        EXPECT_EQ(accepted, vn_dynaConfigurationCheck(model)) << model->name;
    EXPECT_NE(nullptr, top->chnVars);
    // A part below the top has only phyProps, while the chain record stays with the top.
    EXPECT_EQ(nullptr, arm->chnVars);
    EXPECT_NE(nullptr, hand->phyProps);

    // The top of a body can't be changed alone, but the other parts can.
    EXPECT_EQ(0, VN_dynaPhyPropsValidateCopyDelete(top, VN_SELECTED_NODE, /*copy=*/0));
    EXPECT_EQ(1, VN_dynaPhyPropsValidateCopyDelete(top, VN_SELECTED_HEAD, /*copy=*/0));
    EXPECT_EQ(1, VN_dynaPhyPropsValidateCopyDelete(arm, VN_SELECTED_NODE, /*copy=*/0));

    // A part that is cut off becomes a body of its own, with the same settings.
    top->chnVars->windType = VN_WIND_ON_POLYGONS;
    VN_dynaPhyPropsSetNewRoot(arm);
    ASSERT_NE(nullptr, arm->chnVars);
    EXPECT_EQ(VN_WIND_ON_POLYGONS, arm->chnVars->windType);
    // A body without joints is a chain that ends with itself.
    EXPECT_EQ(arm, arm->lastJnt);
}

TEST_F(Dynamics, ABodyThatIsHungOnAnotherBecomesAPartOfIt)
{
    __VN_Model *body = cube("body", {2, 2, 2}, {}), *plain = cube("plain", {2, 2, 2}, {}),
               *part = cube("part", {1, 1, 1}, {});
    vn_dynaConfigurationCheck(body);
    vn_dynaConfigurationCheck(part);
    // The new father comes first in the call. A solid without properties can't take a body, and
    // the refusal leaves that body as it was.
    EXPECT_EQ(0, VN_dynaPhyPropsValidateParent(plain, part));
    EXPECT_NE(nullptr, part->chnVars);
    EXPECT_EQ(1, VN_dynaPhyPropsValidateParent(plain, show("icon")));

    // Chains are simulated by themselves, so the model that wears one may be hung anywhere.
    __VN_Model *figure = cube("figure", {2, 2, 2}, {}), *necklace = newModel("necklace", figure),
               *link = newModel("link", necklace);
    necklace->role = link->role = VN_ALGO_CHAIN;
    link->type = VN_MODELTYPE_JOINT;
    ASSERT_EQ(1, vn_dynaConfigurationCheck(necklace));
    ASSERT_NE(nullptr, necklace->chnVars);
    EXPECT_EQ(1, VN_dynaPhyPropsValidateParent(plain, figure));
    EXPECT_NE(nullptr, necklace->chnVars);

    // An accepted call also changes the child: it loses its chain record and its constraints, and
    // keeps only the properties of a part.
    EXPECT_EQ(1, VN_dynaPhyPropsValidateParent(body, part));
    EXPECT_EQ(nullptr, part->chnVars);
    EXPECT_EQ(nullptr, part->consList);
    EXPECT_NE(nullptr, part->phyProps);
}
