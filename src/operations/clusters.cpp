#include "operations/clusters.h"

#include <algorithm>

namespace {

using Clusters = std::vector<CVX_ObjectCluster>;

CVX_ObjectCluster* FindOverlapping(Clusters& clusters, const Bounds& bounds)
{
    const auto found = std::ranges::find_if(clusters, [&](const auto& each) { return each.bounds.Overlaps(bounds); });
    return found != clusters.end() ? &*found : nullptr;
}

void AddOrMergeCluster(Clusters& clusters, CVX_ObjectCluster cluster)
{
    if (CVX_ObjectCluster* known = FindOverlapping(clusters, cluster.bounds))
        known->Absorb(cluster);
    else
        clusters.push_back(std::move(cluster));
}

// A cluster that is put aside touches none of the others' objects, however their clusters grow afterwards.
void MergeOverlappingClusters(Clusters& clusters)
{
    Clusters aside;
    while (clusters.size() > 1) {
        CVX_ObjectCluster last = std::move(clusters.back());
        clusters.pop_back();
        if (CVX_ObjectCluster* other = FindOverlapping(clusters, last.bounds))
            other->Absorb(last);
        else
            aside.push_back(std::move(last));
    }
    std::ranges::move(aside, std::back_inserter(clusters));
}

} // namespace

void CVX_ObjectCluster::Add(CVX_VornObject& object)
{
    const Bounds place = Grown(object.GetBounds(), 0.05); // shapes that touch do so but for their rounding
    if (Objects.empty())
        bounds = place;
    bounds.Include(place);
    Objects.push_back(&object);
}

void CVX_ObjectCluster::Absorb(const CVX_ObjectCluster& other)
{
    for (CVX_VornObject* object : other.Objects)
        Add(*object);
}

std::vector<CVX_ObjectCluster> FindIntersectingShapes(const ObjectLinks& objects)
{
    std::vector<std::pair<Bounds, CVX_VornObject*>> waiting; // bounds side by side are searched much faster
    for (CVX_VornObject* object : objects)
        waiting.emplace_back(object->GetBounds(), object);

    Clusters clusters;
    while (!waiting.empty()) {
        const auto [bounds, object] = waiting.back();
        waiting.pop_back();
        if (CVX_ObjectCluster* known = FindOverlapping(clusters, bounds)) {
            known->Add(*object);
            continue;
        }
        CVX_ObjectCluster cluster;
        cluster.Add(*object);
        const auto partner = std::find_if(waiting.rbegin(), waiting.rend(),
                                          [&](const auto& each) { return each.first.Overlaps(cluster.bounds); });
        if (partner == waiting.rend()) {
            clusters.push_back(std::move(cluster));
            continue;
        }
        cluster.Add(*partner->second);
        waiting.erase(std::next(partner).base());
        AddOrMergeCluster(clusters, std::move(cluster));
    }
    MergeOverlappingClusters(clusters);
    return clusters;
}
