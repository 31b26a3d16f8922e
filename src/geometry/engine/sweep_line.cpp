#include "geometry/engine/sweep_line.h"

#include <utility>

namespace engine {

namespace {

int Height(const SweepNode* node)
{
    return node ? node->height : 0;
}

int Balance(const SweepNode& node)
{
    return Height(node.leftChild) - Height(node.rightChild);
}

// Whether a new edge belongs to the right of one that is there. Where it begins exactly on the other, it takes the side
// opposite to its way down: the two then cross at that point, which ties them together there.
bool BelongsRight(const SweepEdge& edge, const SweepEdge& there)
{
    const double side = Cross(there.down, edge.upper - there.upper);
    return side != 0 ? side < 0 : Cross(there.down, edge.down) >= 0;
}

} // namespace

void SweepTreeList::Insert(SweepEdge& edge)
{
    SweepNode *left = nullptr, *right = nullptr;
    for (SweepNode* node = root_; node;) {
        if (BelongsRight(edge, *node->edge)) {
            left = node;
            node = node->rightChild;
        } else {
            right = node;
            node = node->leftChild;
        }
    }
    InsertBetween(left, right, edge);
}

void SweepTreeList::InsertAfter(SweepEdge& sibling, SweepEdge& edge)
{
    InsertBetween(sibling.node, sibling.node->rightNeighbour, edge);
}

// One of two neighbours always has room for a child between them.
void SweepTreeList::InsertBetween(SweepNode* left, SweepNode* right, SweepEdge& edge)
{
    SweepNode* node = &nodes_.Take();
    node->edge = &edge;
    edge.node = node;
    node->leftNeighbour = left;
    node->rightNeighbour = right;
    if (left)
        left->rightNeighbour = node;
    if (right)
        right->leftNeighbour = node;
    if (left && !left->rightChild) {
        left->rightChild = node;
        node->parent = left;
    } else if (right) {
        right->leftChild = node;
        node->parent = right;
    } else {
        root_ = node;
    }
    Rebalance(node->parent);
}

void SweepTreeList::Replace(SweepEdge& edge, SweepEdge& successor)
{
    successor.node = std::exchange(edge.node, nullptr);
    successor.node->edge = &successor;
}

void SweepTreeList::Exchange(SweepEdge& a, SweepEdge& b)
{
    std::swap(a.node, b.node);
    a.node->edge = &a;
    b.node->edge = &b;
}

void SweepTreeList::Remove(SweepEdge& edge)
{
    SweepNode* node = edge.node;
    if (node->leftChild && node->rightChild) {
        // The left neighbour has no right child: it is easily taken out, and its edge moves here.
        Exchange(edge, *node->leftNeighbour->edge);
        node = edge.node;
    }
    edge.node = nullptr;
    if (node->leftNeighbour)
        node->leftNeighbour->rightNeighbour = node->rightNeighbour;
    if (node->rightNeighbour)
        node->rightNeighbour->leftNeighbour = node->leftNeighbour;
    ReplaceChild(node->parent, node, node->leftChild ? node->leftChild : node->rightChild);
    Rebalance(node->parent);
    nodes_.Release(*node);
}

SweepEdge* SweepTreeList::LeftOf(const SweepEdge& edge)
{
    return edge.node->leftNeighbour ? edge.node->leftNeighbour->edge : nullptr;
}

SweepEdge* SweepTreeList::RightOf(const SweepEdge& edge)
{
    return edge.node->rightNeighbour ? edge.node->rightNeighbour->edge : nullptr;
}

void SweepTreeList::ReplaceChild(SweepNode* parent, SweepNode* child, SweepNode* by)
{
    if (by)
        by->parent = parent;
    if (!parent)
        root_ = by;
    else
        (parent->leftChild == child ? parent->leftChild : parent->rightChild) = by;
}

// Lifts the child on the other side to the node's place.
SweepNode* SweepTreeList::Rotate(SweepNode* node, bool toLeft)
{
    SweepNode*& lifted = toLeft ? node->rightChild : node->leftChild;
    SweepNode* child = lifted;
    SweepNode*& handed = toLeft ? child->leftChild : child->rightChild;
    ReplaceChild(node->parent, node, child);
    lifted = handed;
    if (lifted)
        lifted->parent = node;
    handed = node;
    node->parent = child;
    for (SweepNode* changed : {node, child})
        changed->height = 1 + std::max(Height(changed->leftChild), Height(changed->rightChild));
    return child;
}

void SweepTreeList::Rebalance(SweepNode* node)
{
    for (; node; node = node->parent) {
        const int before = node->height;
        node->height = 1 + std::max(Height(node->leftChild), Height(node->rightChild));
        const int balance = Balance(*node);
        if (balance > 1) {
            if (Balance(*node->leftChild) < 0)
                Rotate(node->leftChild, true);
            node = Rotate(node, false);
        } else if (balance < -1) {
            if (Balance(*node->rightChild) > 0)
                Rotate(node->rightChild, false);
            node = Rotate(node, true);
        }
        if (node->height == before)
            return;
    }
}

void SweepEventQueue::TestNeighbourCrossing(SweepEdge* left, SweepEdge* right)
{
    if (!left || !right)
        return;
    if (const std::optional<Point> at = IntersectSweepEdges(*left, *right)) {
        left->crossing = ++lastNumber_;
        events_.push({*at, left, right, lastNumber_});
    }
}

std::optional<CrossingEvent> SweepEventQueue::TakeUpTo(Point at)
{
    while (!events_.empty() && !ComesBefore(at, events_.top().at)) {
        const CrossingEvent event = events_.top();
        events_.pop();
        if (event.left->crossing == event.number)
            return event;
    }
    return {};
}

std::optional<Point> IntersectSweepEdges(const SweepEdge& left, const SweepEdge& right)
{
    const double turn = Cross(left.down, right.down);
    if (turn <= 0)
        return {};                                                        // they part further down
    const double leftUpper = Cross(right.down, left.upper - right.upper); // above 0 on the proper side
    if (leftUpper - turn >= 0)
        return {}; // the lower end stays there
    if (leftUpper <= 0)
        return left.upper;
    const double rightUpper = Cross(left.down, right.upper - left.upper); // below 0 on the proper side
    if (rightUpper + turn <= 0)
        return {};
    if (rightUpper >= 0)
        return right.upper;

    // Measured along the flatter edge, and never beyond the end of either. The division comes last: what it rounds then
    // stays on its side of the middle between two steps.
    const bool alongRight = left.down.y * std::abs(right.down.x) > right.down.y * std::abs(left.down.x);
    Point at = alongRight ? right.upper - right.down * rightUpper / turn : left.upper + left.down * leftUpper / turn;
    for (const SweepEdge* edge : {&left, &right}) {
        const Point lower = edge->upper + edge->down;
        if (ComesBefore(lower, at))
            at = lower;
    }
    return at;
}

} // namespace engine
