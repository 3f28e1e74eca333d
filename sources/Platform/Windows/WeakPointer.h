#pragma once

#include <memory>

namespace platform {

// Base of objects that weak pointers may point to. A copy is an object of its own, which they do not point to.
class WeakTarget {
public:
    WeakTarget() = default;
    WeakTarget(const WeakTarget&) {}
    WeakTarget& operator=(const WeakTarget&) { return *this; }

private:
    template <class Object>
    friend class WeakPointer;

    std::shared_ptr<char> life; // made for the first pointer
};

// Points to an object that somebody else owns, and becomes null when that is deleted. It does not keep the object: ask
// it again after anything that may have deleted it. Any thread may hold and copy a weak pointer; only the one that
// deletes the object may make or ask it.
template <class Object>
class WeakPointer {
public:
    WeakPointer() = default;
    WeakPointer(Object* target) {
        if (!target)
            return;
        auto& life = static_cast<WeakTarget*>(target)->life;
        if (!life)
            life = std::make_shared<char>();
        object = std::shared_ptr<Object>(life, target);
    }

    Object* Get() const { return object.lock().get(); }

private:
    std::weak_ptr<Object> object;
};

} // namespace platform
