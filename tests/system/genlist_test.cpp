/*
 * Exercises the list and the tree of untyped data through their C functions. The data are numbers
 * within the pointers, so most calls pass no release function, and equal pointers mean equal data.
 * The list is walked as a ring: a walk can begin anywhere and ends when a flag says that it is
 * round. After changes, the helpers turn the structure into text and check its links on the way.
 */
#include <gtest/gtest.h>

#include <string>

#include "core/system/genlist.h"

namespace
{
// The data are small numbers, stored in the pointers themselves.
void *data(int number)
{
    return reinterpret_cast<void *>(intptr_t(number));
}
int number(void *data)
{
    return int(reinterpret_cast<intptr_t>(data));
}
// Tells the list that a belongs behind b. Equal items give 0, which puts a new one before the
// older ones.
int greater(void *a, void *b)
{
    return number(a) > number(b);
}
int equal(void *a, void *b)
{
    return a == b;
}

// Owns a list for one test. The member's initial value is set before the constructor's body runs,
// so the list exists when the numbers are added at its end.
struct List {
    GenList *list = VN_genListCreate();

    explicit List(std::initializer_list<int> numbers = {})
    {
        for (int n : numbers)
            VN_genListInsertE(list, data(n));
    }
    ~List() { VN_genListDestroy(&list, /*release=*/nullptr); }

    // Walks forwards and backwards, so that missing links are noticed.
    std::string text()
    {
        std::string forward, back;
        int count = 0, atHead, atStart;
        // The limit of 99 ends the walk if broken links never lead back to the head.
        for (GenListElem *e = VN_genListIterInit(list, &atHead, &atStart); !atHead && count < 99; ++count) {
            forward += std::to_string(number(e->data)) + " ";
            e = VN_genListIterNext(list, &atHead, &atStart);
        }
        // Goes back from the tail by as many steps as were made forwards and puts each number in
        // front, so both texts must be the same. For an empty list, the tail isn't touched.
        GenListElem *e = list->tail;
        for (int i = 0; i < count; ++i, e = e->prev)
            back = std::to_string(number(e->data)) + " " + back;
        EXPECT_EQ(forward, back);
        EXPECT_EQ(count, list->count);
        return forward;
    }
};

TEST(GenList, SortedInsertionGoesBeforeEqualItems)
{
    List list;
    for (int n : {3, 1, 2})
        VN_genListInsertS(list.list, data(n), greater);
    // The text can't tell one 2 from the other, so the elements themselves are compared.
    GenListElem *older = VN_genListElemOf(list.list, data(2), equal);
    GenListElem *newer = VN_genListInsertS(list.list, data(2), greater);
    EXPECT_EQ(list.text(), "1 2 2 3 ");
    EXPECT_EQ(newer->next, older);

    GenListElem *last = VN_genListElemCreate();
    last->data = data(9);
    // No list is passed, yet its count and tail must follow. The walk in text() checks both.
    VN_genListInsertElemAfter(list.list->tail, last);
    VN_genListInsertB(list.list, data(0));
    EXPECT_EQ(list.text(), "0 1 2 2 3 9 ");
    // Places count from 0: of six elements, the last has number 5.
    EXPECT_EQ(VN_genListFindNth(list.list, 5), last);
    EXPECT_EQ(VN_genListFindNth(list.list, 6), nullptr);
}

TEST(GenList, RemoveReturnsWhatTakesThePlace)
{
    List list({1, 2, 3, 4});
    const auto remove = [&](int n) {
        GenListElem *next =
            VN_genListRemove(list.list, VN_genListElemOf(list.list, data(n), equal), /*release=*/nullptr);
        return next ? number(next->data) : 0;
    };
    EXPECT_EQ(remove(1), 2);
    // In spite of the variable's name, this is the element before the removed one: of 2 3 4,
    // removing 3 gives 2. When the head goes, the new head is returned, and 0 stands for an
    // emptied list.
    EXPECT_EQ(remove(3), 2);
    EXPECT_EQ(remove(4), 2);
    EXPECT_EQ(list.text(), "2 ");
    EXPECT_EQ(remove(2), 0);
    EXPECT_EQ(list.text(), "");
}

// Removing the current element during a walk must not make the walk read freed memory.
TEST(GenList, WalkGoesOnBehindARemovedElement)
{
    List list({1, 2, 3, 4, 5});
    std::string visited;
    int atHead, atStart, steps = 0;
    GenListElem *e = VN_genListIterSet(list.list, VN_genListFindNth(list.list, 2), &atHead, &atStart);
    while (!atStart && ++steps < 9) {
        // Read before the removal, which frees the element.
        const int n = number(e->data);
        visited += std::to_string(n);
        if (n != 4)
            VN_genListRemove(list.list, e, /*release=*/nullptr);
        // The call gets no element, so the place of the walk is not in the caller's hands and the
        // removal has to correct it. The walk passes from 5 to 1 and must end after 2, although
        // its first element, 3, is gone by then.
        e = VN_genListIterNext(list.list, &atHead, &atStart);
    }
    EXPECT_EQ(visited, "34512");
    EXPECT_EQ(list.text(), "4 ");
}

TEST(GenList, WalkGoesOnWhenTheHeadIsRemoved)
{
    List list({1, 2, 3, 4});
    std::string visited;
    int atHead, atStart;
    for (GenListElem *e = VN_genListIterInit(list.list, &atHead, &atStart); !atHead;
         e = VN_genListIterNext(list.list, &atHead, &atStart)) {
        visited += std::to_string(number(e->data));
        // Both 1 and 2 are the head when they go. The new head must still be visited and not be
        // taken for the end of the round.
        if (number(e->data) < 3)
            VN_genListRemove(list.list, e, /*release=*/nullptr);
    }
    EXPECT_EQ(visited, "1234");
    EXPECT_EQ(list.text(), "3 4 ");
}

TEST(GenList, CopiesAndReleasesItsData)
{
    // A lambda without captures can be passed as a plain function pointer, and it can still reach
    // a static variable. The value is set anew below in case the test is repeated.
    static int released;
    released = 0;
    const auto release = [](void **slot) {
        released += number(*slot);
        *slot = nullptr;
    };

    List list({3, 1, 2});
    VN_genListSetFlags(list.list, 7);
    // The copy gets data of its own, ten times the old, and is sorted by them: 3 1 2 becomes 10 20
    // 30.
    GenList *copy = VN_genListCopy(
        list.list, [](void *d) { return data(number(d) * 10); }, greater);
    EXPECT_EQ(copy->count, 3);
    EXPECT_EQ(VN_genListGetFlags(copy), 7);
    EXPECT_EQ(number(copy->head->data), 10);

    // Releases the 10 at once. The 100 that takes its place is released with the rest of the copy.
    VN_genListElemReplaceData(copy->head, release, data(100));
    VN_genListDestroy(&copy, release);
    EXPECT_EQ(released, 10 + 100 + 20 + 30);
    EXPECT_EQ(copy, nullptr);
}

// The data of the tree are intervals: begin * 100 + end.
int inside(void *a, void *b)
{
    return a != b && number(a) / 100 >= number(b) / 100 && number(a) % 100 <= number(b) % 100;
}

// Writes a chain of siblings with their children in brackets and checks the links to the previous
// node and the parent. It calls itself for each level, so it suits small trees only.
std::string text(const GenTreeElem *chain, const GenTreeElem *parent = nullptr)
{
    std::string all;
    const GenTreeElem *prev = nullptr;
    for (; chain; prev = chain, chain = chain->next) {
        EXPECT_EQ(chain->prev, prev);
        EXPECT_EQ(chain->parent, parent);
        all += (prev ? " " : "") + std::to_string(number(chain->data));
        if (chain->child)
            all += "(" + text(chain->child, chain) + ")";
    }
    return all;
}

TEST(GenTree, NodesStandByContainment)
{
    GenTree *tree = VN_genTreeCreate();
    for (int interval : {1090, 2030, 4050, 6070, 1119})
        VN_genTreeInsertS(tree, data(interval), inside);
    EXPECT_EQ(text(tree->root), "1090(2030 4050 6070 1119)");

    // The new node takes in two of the existing ones and the place of the first. The two aren't adjacent.
    GenTreeElem *middle = VN_genTreeInsertS(tree, data(1655), inside);
    // Contains the root and so takes its place.
    VN_genTreeInsertS(tree, data(199), inside);
    EXPECT_EQ(text(tree->root), "199(1090(1655(2030 4050) 6070 1119))");

    // The children move up into the place of the destroyed node, and the first of them is
    // returned.
    EXPECT_EQ(number(VN_genTreeElemDestroy(&middle, nullptr)->data), 2030);
    EXPECT_EQ(text(tree->root), "199(1090(2030 4050 6070 1119))");

    GenTreeElem *first = tree->root->child->child;
    EXPECT_EQ(number(VN_genTreeRemoveSubTree(tree, &first, nullptr)->data), 4050);
    EXPECT_EQ(text(tree->root), "199(1090(4050 6070 1119))");
    // Seven nodes were inserted. One was destroyed alone and one removed as a subtree without
    // children.
    EXPECT_EQ(tree->count, 5);

    tree->aux = malloc(8);
    static std::string order;
    order.clear();
    VN_genTreeDestroy(&tree, [](void **slot) { order += std::to_string(number(*slot)) + " "; });
    // Children are released before their parent, and siblings from the last to the first.
    EXPECT_EQ(order, "1119 6070 4050 1090 199 ");
}

TEST(GenTree, LongAndDeepTreesNeedNoStack)
{
    GenTree *tree = VN_genTreeCreate();
    GenTreeElem *last = nullptr;
    // Odd elements become the child of the one before, even ones its next sibling: 1 is below 0, 2
    // is beside 1, 3 is below 2. This gives half a million levels, too many for a function that
    // calls itself for each.
    for (int i = 0; i < 1000000; ++i) {
        GenTreeElem *elem = VN_genTreeElemCreate();
        // The subtree is destroyed through an element alone, so this link is the way to the count.
        elem->tree = tree;
        if (!last)
            tree->root = elem;
        else if (i % 2)
            last->child = elem, elem->parent = last;
        else
            last->next = elem, elem->prev = last, elem->parent = last->parent;
        last = elem;
    }
    tree->count = 1000000;
    VN_genTreeElemDestroySubTree(&tree->root, /*release=*/nullptr);
    EXPECT_EQ(tree->count, 0);
    VN_genTreeDestroy(&tree, /*release=*/nullptr);
}
} // namespace
