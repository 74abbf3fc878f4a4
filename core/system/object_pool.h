#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

// An object pool for threads: objects that are expensive to make, usually because of their memory, and that pieces of
// work need one at a time. A piece of work gives its object back for the next one, on whatever thread that runs.
template <class Thing>
class VN_ObjectPool
{
  public:
    // Holds an object for one piece of work, and gives it back at the end
    class PooledObject
    {
      public:
        explicit PooledObject(VN_ObjectPool &spares) : spares(spares), thing(spares.take()) {}
        ~PooledObject() { spares.giveBack(std::move(thing)); }
        PooledObject(const PooledObject &) = delete;
        PooledObject &operator=(const PooledObject &) = delete;

        Thing &operator*() const { return *thing; }
        Thing *operator->() const { return thing.get(); }

      private:
        VN_ObjectPool &spares;
        std::unique_ptr<Thing> thing;
    };

  private:
    std::unique_ptr<Thing> take()
    {
        {
            const std::lock_guard guard(lock);
            if (!things.empty()) {
                std::unique_ptr<Thing> thing = std::move(things.back());
                things.pop_back();
                return thing;
            }
            things.reserve(++nbMade); // so that giving back needs no memory
        }
        return std::make_unique<Thing>();
    }

    void giveBack(std::unique_ptr<Thing> thing)
    {
        const std::lock_guard guard(lock);
        things.push_back(std::move(thing));
    }

    std::mutex lock;
    std::vector<std::unique_ptr<Thing>> things;
    size_t nbMade = 0;
};
