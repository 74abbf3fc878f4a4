/*
 * Times the library's matrix product and its transformation of points, each paired with a plain
 * loop that does the same arithmetic on the same input. The matrices are built before the timed
 * loops, so only the multiplication counts. DoNotOptimize and ClobberMemory keep the compiler from
 * dropping results that nothing else reads.
 */
#include <benchmark/benchmark.h>
#include <vector>

#include "core/system/vector.h"

// Each function beside a loop written by hand. The aim: at most 1.2 times the loop's time.

static const VN_Vector scaling = {1, 2, 3}, angles = {0.3f, -0.2f, 1.0f}, translation = {4, 5, 6};

static void productByHand(benchmark::State &state)
{
    float a[4][4], b[4][4], out[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &translation, a);
    // The same three vectors in other roles give a second, different matrix.
    VN_matrixScalRotTrans(&translation, &scaling, &angles, b);
    for (auto _ : state) {
        // The compiler must assume that a and b may have changed here. Otherwise it could compute
        // the product once, before the loop.
        benchmark::DoNotOptimize(a);
        benchmark::DoNotOptimize(b);
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) {
                float sum = 0.0f;
                for (int k = 0; k < 4; ++k)
                    sum += a[i][k] * b[k][j];
                out[i][j] = sum;
            }
        benchmark::DoNotOptimize(out);
    }
}
BENCHMARK(productByHand);

static void product(benchmark::State &state)
{
    float a[4][4], b[4][4], out[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &translation, a);
    VN_matrixScalRotTrans(&translation, &scaling, &angles, b);
    for (auto _ : state) {
        VN_matrixMultiply(a, b, out);
        benchmark::DoNotOptimize(out);
    }
}
BENCHMARK(product);

static void pointsByHand(benchmark::State &state)
{
    float m[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &translation, m);
    std::vector<VN_Vector> points(state.range(0), angles), out(points.size());
    for (auto _ : state) {
        benchmark::DoNotOptimize(m);
        for (size_t i = 0; i < points.size(); ++i) {
            const VN_Vector p = points[i];
            // Points are row vectors, so row 3 of the matrix holds the translation: the point 0,
            // 0, 0 becomes m[3][0], m[3][1], m[3][2].
            out[i] = {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
                      p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
                      p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
        }
        benchmark::DoNotOptimize(out.data());
        // Forces the stores to the vector's memory, since the line above only makes its address
        // known.
        benchmark::ClobberMemory();
    }
}
// One point shows the fixed cost of a call, a thousand the cost of each point.
BENCHMARK(pointsByHand)->Arg(1)->Arg(1000);

static void points(benchmark::State &state)
{
    float m[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &translation, m);
    std::vector<VN_Vector> points(state.range(0), angles), out(points.size());
    for (auto _ : state) {
        VN_vectorMultiplyMatrix(points.data(), m, out.data(), static_cast<int>(points.size()));
        benchmark::DoNotOptimize(out.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(points)->Arg(1)->Arg(1000);
