// The external ray tracer tessellates surfaces itself, from the knots and control points in the scene text. These tests
// evaluate that text by the textbook formulas and compare it with the surface.

#include <functional>
#include <sstream>

#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/texture_effects.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"
#include "tests/mrTrans/translated_scene.h"

namespace
{

// The basis functions of one direction: n points of a degree have n + degree + 1 knots.
struct Basis {
    int degree;
    std::vector<double> knots;

    int count() const { return int(knots.size()) - degree - 1; }

    // Returns the weight of control point i at parameter t.
    double weight(int i, double t) const { return weight(i, degree, t); }

    // Cox-de Boor recursion: a weight of degree p blends two neighbouring weights of degree p - 1,
    // down to steps that are 1 inside one knot interval. With degree 1, knots 0 0 1 1 and t =
    // 0.25, weight(0) drops its left term, as that span is 0, and gets (1 - 0.25) / 1 * 1 = 0.75.
    double weight(int i, int p, double t) const
    {
        const auto knot = [this](int k) { return knots[size_t(k)]; };
        // The interval is half open, so a parameter on an inner knot counts for one side and not
        // twice. At the last knot all the weights are therefore 0, and callers have to stay below
        // it.
        if (p == 0)
            return knot(i) <= t && t < knot(i + 1);
        // Repeated knots make a span 0. Its term is then left out below, which avoids 0 / 0.
        const double left = knot(i + p) - knot(i), right = knot(i + p + 1) - knot(i + 1);
        return (left > 0 ? (t - knot(i)) / left * weight(i, p - 1, t) : 0) +
               (right > 0 ? (knot(i + p + 1) - t) / right * weight(i + 1, p - 1, t) : 0);
    }
};

// The surface of a group, read from its text
struct SurfaceText {
    std::vector<VN_Vector> vectors;
    Basis u, v;
    std::vector<double> range; // u start, u end, v start, v end; empty: starts at 0
    // Index into `vectors` and rational weight of each control point, with u running fastest
    std::vector<std::pair<int, double>> points;

    struct Texture {
        std::vector<double> u, v;
        std::vector<int> vertices;
    };
    std::vector<Texture> textures;

    // Parses in the order of the text, as one stream position and one `word` are handed from step
    // to step: vectors, u basis, v basis, control points, textures. On return from a step, `word`
    // already holds the first word of the next one.
    explicit SurfaceText(const std::string &group)
    {
        std::istringstream lines(group);
        for (std::string line; std::getline(lines, line);) {
            VN_Vector vector;
            int end = 0;
            // %n tells how many characters were used. Comparing that with the length rejects lines
            // that merely begin with three numbers. This matters because vertices refer to vectors
            // by their position in this list, so one wrong entry would shift all the later ones.
            if (sscanf(line.c_str(), "\t\t\t%f\t%f\t%f%n", &vector.x, &vector.y, &vector.z, &end) == 3 &&
                end == int(line.size()))
                vectors.push_back(vector);
            // The stream now stands behind the surface's headline, where the name of the u basis
            // follows.
            if (line.find("surface ") != line.npos)
                break;
        }

        const bool isNurbs = group.find("_nurbs") != group.npos;
        // The declarations of the bases stand before the first "group". Their degrees are looked
        // up there by name, while the parameters come from the surface itself.
        const std::string bases = group.substr(0, group.find("group"));
        std::string word;
        lines >> word;
        // u has to be read before v: the first call leaves the name of the v basis in `word`, and
        // `range` gets the limits in the order of the calls.
        u = readBasis(lines, word, bases, isNurbs);
        v = readBasis(lines, word, bases, isNurbs);
        for (; isdigit(word[0]); lines >> word) {
            double weight = 1;
            const int vertex = std::stoi(word);
            // In a NURBS surface a weight follows each vertex index. Without this read the weights
            // would be taken for vertices. Bezier points keep the weight 1, which makes the
            // rational formula in at() an ordinary one.
            if (isNurbs)
                lines >> weight;
            points.push_back({vertex, weight});
        }
        while (word == "texture" || word == "volume") {
            // "volume" is an extra word before the keyword, so one more word is skipped and both
            // forms go on alike.
            if (word == "volume")
                lines >> word;
            Texture texture;
            lines >> word;
            texture.u = numbers(lines, &word);
            texture.v = numbers(lines, &word);
            for (; isdigit(word[0]); lines >> word)
                texture.vertices.push_back(std::stoi(word));
            textures.push_back(texture);
        }
    }

    // Reads numbers up to the next word. `word` is the name of the basis before the call and that next word after it.
    static std::vector<double> numbers(std::istream &lines, std::string *word)
    {
        std::vector<double> result;
        // A dot is what tells a parameter from a name or a vertex index. In "0.0 1.0 0 1 2" the
        // list ends at the third word, which stays in `word` as the first vertex. Parameters thus
        // have to be written with a dot, and names without one.
        for (lines >> *word; word->find('.') != word->npos; lines >> *word)
            result.push_back(std::stod(*word));
        return result;
    }

    Basis readBasis(std::istream &lines, std::string &word, const std::string &bases, bool isNurbs)
    {
        const std::string start = "basis " + word + (isNurbs ? " rational bspline " : " bezier ");
        const size_t position = bases.find(start);
        EXPECT_NE(std::string::npos, position) << start;
        Basis basis = {std::stoi(bases.substr(position + start.size())), {}};
        std::vector<double> values = numbers(lines, &word);
        // The first two numbers are the limits of the parameter and the rest are knots or segment
        // borders. Both parts are needed: at() works with the knots, and callers map 0 to 1 onto
        // the limits.
        range.insert(range.end(), values.begin(), values.begin() + 2);
        values.erase(values.begin(), values.begin() + 2);
        // Bezier segments equal a B-spline in which each inner knot is repeated as often as the degree.
        for (size_t i = 0; i < values.size(); ++i)
            basis.knots.insert(basis.knots.end(),
                               isNurbs ? 1 : size_t(basis.degree + (i == 0 || i + 1 == values.size())),
                               values[i]);
        // A Bezier basis of degree 3 with the values 0, 1, 2 gets the knots 0 0 0 0 1 1 1 2 2 2 2.
        // These are 11, so count() gives 11 - 3 - 1 = 7 points, that is two cubic segments that
        // share one point.
        return basis;
    }

    // Evaluates the rational surface: the weighted sum of the control points divided by the sum of
    // the factors. The parameters are those of the text, within `range`, and have to lie below the
    // last knots, as otherwise `weightSum` is 0.
    VN_Vector at(double s, double t) const
    {
        VN_Dvector sum = {};
        double weightSum = 0;
        for (int j = 0; j < v.count(); ++j)
            for (int i = 0; i < u.count(); ++i) {
                const auto &[vertex, weight] = points[size_t(j * u.count() + i)];
                const double factor = weight * u.weight(i, s) * v.weight(j, t);
                sum += toDouble(vectors[size_t(vertex)]) * factor;
                weightSum += factor;
            }
        return toFloat(sum * (1 / weightSum));
    }
};

class SurfaceTexts : public Translation
{
  protected:
    // Compares the surface in the text with `value`, the surface itself; both take parameters from 0 to 1. The camera
    // stands at z = 10. A solid texture must stay on the surface. The text of a mirrored surface must run the other
    // way, or the inside would face outwards.
    void compare(VN_ModelType type, void *geometry, const std::function<VN_Vector(double, double)> &value,
                 const char *what)
    {
        __VN_Material *red = paint("red", 1, 0, 0);
        __VN_Texture3D *marble = newMarble();
        VN_updTxt3dTurb(marble);
        vn_setEffectSwitches(*marble, marble->effectFlags);
        VN_edModelSetLTexture3D(red, marble);
        __VN_Model *model = newModel(what);
        VN_modelAddDefinition(model, type, geometry);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, red, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        // The model is the same for both sides. Its scale is changed directly, so the branch is
        // updated before the text is written again.
        for (const float side : {1.f, -1.f}) {
            SCOPED_TRACE(testing::Message() << what << ", side " << side);
            model->scal.x = side;
            vn_modelUpdateBranch(nullptr, model);
            // On the mirrored side the text's s is the surface's 1 - s. So s = 0.2 is compared
            // with the surface at 0.8, with x negated for the placed points. Texture vectors are
            // taken before the scale, so their x keeps its sign although their order is reversed
            // too.
            compareText(what, [&](double s, double t, bool isPlaced) {
                VN_Vector point = value(side < 0 ? 1 - s : s, t);
                point.x *= isPlaced ? side : 1;
                return point;
            });
        }
    }

    void compareText(const char *what, const std::function<VN_Vector(double, double, bool isPlaced)> &value)
    {
        // text() translates the scene anew, so the present scale is in it. The name is matched by
        // its beginning alone: "bezier" has to be compared before "bezier with points to spare"
        // joins the scene.
        const std::string scene = text(), object = scene.substr(scene.find("object \"_" + std::string(what)));
        const SurfaceText surface(between(object, "\tbasis", "end group"));
        // at() computes its indices from the two counts, so a mismatch must stop here before it
        // reads beyond the points. The assertion leaves this function, and compare() goes on with
        // the other side.
        ASSERT_EQ(size_t(surface.u.count()) * size_t(surface.v.count()), surface.points.size()) << what;
        const std::vector<double> &range = surface.range;
        // The samples include the start of the range but not its end, where the half-open basis
        // functions are all 0.
        for (const double s : {0.0, 0.2, 0.55, 0.99})
            for (const double t : {0.0, 0.35, 0.8}) {
                // The text holds points as seen from the camera, so a point at z = 1 is expected
                // at z = -9. With a range from 0 to 2, s = 0.55 is read at 1.1.
                const VN_Vector expected = value(s, t, true) - VN_Vector{0, 0, 10},
                                read = surface.at(range[0] + s * (range[1] - range[0]),
                                                  range[2] + t * (range[3] - range[2]));
                EXPECT_NEAR(0, VN_vectorDistance(&expected, &read), 2e-5f) << what << " at " << s << " " << t;
            }

        ASSERT_EQ(1u, surface.textures.size()) << what;
        const SurfaceText::Texture &texture = surface.textures[0];
        ASSERT_EQ(texture.u.size() * texture.v.size(), texture.vertices.size()) << what;
        for (size_t j = 0; j < texture.v.size(); ++j)
            for (size_t i = 0; i < texture.u.size(); ++i) {
                // This is the inverse of the mapping above: parameters of the text are brought
                // back to 0 to 1. The camera's offset is missing on purpose, as texture vectors
                // stay in the model's own coordinates.
                const VN_Vector expected = value((texture.u[i] - range[0]) / (range[1] - range[0]),
                                                 (texture.v[j] - range[2]) / (range[3] - range[2]), false),
                                read = surface.vectors[size_t(texture.vertices[j * texture.u.size() + i])];
                EXPECT_NEAR(0, VN_vectorDistance(&expected, &read), 2e-5f)
                    << what << ", texture " << i << " " << j;
            }
    }

    // x and y carry the indices, so that swapped or reversed directions show up as distances. z
    // takes uneven steps from 0 to 2: (1, 0) gives 1 and (2, 1) gives 6 % 3 = 0.
    static VN_Vector bumpy(int u, int v) { return {float(u), float(v), float((u * u + 2 * v) % 3)}; }
};

} // namespace

TEST_F(SurfaceTexts, Nurbs)
{
    const struct {
        const char *what;
        int order, nU, nV;
        bool closedU, closedV;
    } cases[] = {{"open", 4, 5, 4, false, false},
                 {"closed in u", 4, 6, 4, true, false},
                 {"closed in both", 3, 5, 6, true, true}};
    for (const auto &test : cases) {
        VN_NurbsSrf *surface = VN_nurbsSrfAllocate();
        for (VN_NurbsDir *dir : {&surface->uDir, &surface->vDir})
            dir->order = test.order;
        surface->uDir.noPoints = test.nU;
        surface->vDir.noPoints = test.nV;
        surface->uDir.closed = test.closedU;
        surface->vDir.closed = test.closedV;
        surface->noPoints = test.nU * test.nV;
        surface->points = VN_nurbsPointsAllocate(surface->noPoints);
        for (int i = 0; i < surface->noPoints; ++i) {
            // NURBS points run fastest in u, unlike those of the patches below. With nU = 5, point
            // 7 is u = 2, v = 1.
            const VN_Vector position = bumpy(i % test.nU, i / test.nU);
            const double w = 1 + i % 3;
            // Coordinates are stored multiplied by their weight. The weights 1, 2, 3 in turn make
            // the surface truly rational, so a lost weight or a missing division changes its
            // shape.
            surface->points[i] = {position.x * w, position.y * w, position.z * w, w, 0};
        }
        // Orders, counts and closure have to be set by now. The limits `start` and `end` are read
        // after this call.
        VN_knotsSrfReparametrization(surface);
        const VN_NurbsDir &u = surface->uDir, &v = surface->vDir;
        compare(
            VN_MODELTYPE_NURBS_SURFACE, surface,
            [&](double s, double t) {
                return toFloat(VN_nurbsSrfValue(surface, u.start + s * (u.end - u.start),
                                                v.start + t * (v.end - v.start)));
            },
            test.what);
    }
}

TEST_F(SurfaceTexts, Patches)
{
    const struct {
        const char *what;
        VN_SplineType uType, vType;
        int nU, nV;
        bool closedU, closedV;
    } cases[] = {
        {"bezier", VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BEZIER, 4, 7, false, false},
        {"bezier with points to spare", VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_LINEAR, 5, 3, false, false},
        {"b-spline and cardinal", VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL, 6, 5, false, false},
        {"closed b-spline", VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 6, 4, true, false},
        {"closed cardinal and linear", VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_LINEAR, 5, 4, true, true},
        {"closed bezier", VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BEZIER, 6, 9, true, true}};
    for (const auto &test : cases) {
        VN_Patch *patch = VN_patchAllocate();
        patch->uType = test.uType;
        patch->vType = test.vType;
        patch->uNbPoints = test.nU;
        patch->vNbPoints = test.nV;
        patch->uClosed = test.closedU;
        patch->vClosed = test.closedV;
        patch->uTension = patch->vTension = 1.5f;
        const size_t count = size_t(test.nU * test.nV);
        patch->points = static_cast<VN_Hvector *>(VN_calloc(count, sizeof(VN_Hvector)));
        patch->pointFlags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
        for (int i = 0; i < int(count); ++i) {
            // Patch points run fastest in v: with nV = 7, point 9 is u = 1, v = 2.
            const VN_Vector position = bumpy(i / test.nV, i % test.nV);
            patch->points[i] = {position.x, position.y, position.z, 1};
        }
        VN_patchUpdateMatrix(patch);
        VN_patchUpdateSurface(patch);
        VN_patchComputeSurface(patch, 0);
        int nbU, nbV, step;
        // The numbers of segments are the upper limits of the patch's parameters. `step` is just a
        // place for the other result.
        VN_splineNbSegmentStep(test.uType, test.nU, test.closedU, &nbU, &step);
        VN_splineNbSegmentStep(test.vType, test.nV, test.closedV, &nbV, &step);
        compare(
            VN_MODELTYPE_PATCH, patch,
            [=](double s, double t) {
                VN_Vector point;
                // The text runs through u against the patch's own direction. With two segments, s
                // = 0.2 is the patch's u = 1.6.
                VN_patchValue(patch, float((1 - s) * nbU), float(t * nbV), &point);
                return point;
            },
            test.what);
    }
}
