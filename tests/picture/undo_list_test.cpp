// The undo list of the picture tools

#include "core/picture/undo_list.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

// The edited object is a line of letters. Each record replaces one of them.
class UndoList : public testing::Test
{
  protected:
    // After the first swap, letter holds what was there before. The stored function swaps again at
    // each call, so the same one serves to undo and to redo: it always keeps the letter that is
    // not in the text. That is why it is mutable.
    void record(size_t index, char letter, int64_t size = 1, bool isOfIndexes = false)
    {
        std::swap(text[index], letter);
        VN_insertUndoNode(&list,
                          {size, [this, index, former = letter]() mutable { std::swap(text[index], former); },
                           isOfIndexes});
    }
    // A step of one record: a single undo takes back everything between start and stop.
    void step(size_t index, char letter, int64_t size = 1, bool isOfIndexes = false)
    {
        VN_startRemember(&list);
        record(index, letter, size, isOfIndexes);
        VN_stopRemember(&list);
    }

    std::string text = "....";
    VN_UndoList list;
};

TEST_F(UndoList, GoesBackAndForth)
{
    // Both must do nothing while the list is empty.
    VN_gamesUndo(&list);
    VN_gamesRedo(&list);
    step(0, 'a');
    VN_startRemember(&list);
    for (const char letter : {'b', 'c', 'd'}) // all at the same place: their order matters
        record(1, letter);
    VN_stopRemember(&list);
    EXPECT_EQ("ad..", text);

    // The records hold '.', 'b' and 'c' and must run last first to arrive at '.'. Run in the order
    // of recording, they would leave "ac..".
    VN_gamesUndo(&list);
    EXPECT_EQ("a...", text);
    VN_gamesRedo(&list);
    EXPECT_EQ("ad..", text);
    EXPECT_FALSE(VN_isRedo(&list));
    // One more undo than there are steps; the third has no effect.
    for (int i = 0; i < 3; ++i)
        VN_gamesUndo(&list);
    EXPECT_EQ("....", text);
    EXPECT_FALSE(VN_isUndo(&list));

    VN_gamesRedo(&list);
    step(2, 'e');
    EXPECT_FALSE(VN_isRedo(&list)) << "what was undone is replaced";
    VN_gamesUndo(&list);
    EXPECT_EQ("a...", text);
}

TEST_F(UndoList, KeepsNoStepThatWasGivenUp)
{
    // Giving up a step drops its record but leaves the letter in the text, and a step without
    // records is not kept. So the single undo reaches 'a' and 'b' stays.
    step(0, 'a');
    VN_startRemember(&list);
    record(1, 'b');
    VN_abortRemember(&list);
    VN_startRemember(&list);
    VN_stopRemember(&list);
    VN_gamesUndo(&list);
    EXPECT_EQ(".b..", text);
    EXPECT_FALSE(VN_isUndo(&list));
}

TEST_F(UndoList, LosesTheOldestStepsWhereRoomEnds)
{
    // Four steps of 100 MiB each are more than the list keeps. Four undos take back only the
    // newest two, from "abbb" to "ab..".
    constexpr int64_t large = int64_t(100) << 20;
    step(0, 'a', large);
    for (const size_t index : {1u, 2u, 3u})
        step(index, 'b', large);
    for (int i = 0; i < 4; ++i)
        VN_gamesUndo(&list);
    EXPECT_EQ("ab..", text);

    // Emptying the list leaves the text alone, so 'c' replaces the 'a' that could no longer be
    // undone.
    VN_undoDisposeList(&list);
    step(0, 'c', 10 * large);
    VN_gamesUndo(&list);
    EXPECT_EQ("ab..", text) << "the newest one stays, however large";
}

TEST_F(UndoList, ForgetsIndexesWithTheirPicture)
{
    step(0, 'a');
    step(1, 'b', 1, /*isOfIndexes=*/true);
    VN_startRemember(&list);
    record(2, 'c', 1, /*isOfIndexes=*/true);
    record(3, 'd');
    VN_stopRemember(&list);
    VN_gamesUndo(&list);
    EXPECT_EQ("ab..", text);
    // Filtering reaches both directions. The undone step loses 'c' and redoes only 'd'; the step
    // with 'b' has nothing left and vanishes, so the second undo goes straight to 'a'.
    VN_filterColindUndos(&list);
    VN_gamesRedo(&list);
    EXPECT_EQ("ab.d", text);
    VN_gamesUndo(&list);
    VN_gamesUndo(&list);
    EXPECT_EQ(".b..", text);
    EXPECT_FALSE(VN_isUndo(&list));
}
