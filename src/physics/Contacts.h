#pragma once
// Contacts live for one sub-step. They come from two fixed pools, in order, and go back all at once. A body
// works through its own list of them; a contact of two bodies is in both lists, seen from either side.

#include "core/Maths.h"

class cBody;
class cWheel;

/// A list through the records themselves, in the order in which they were appended.
template <class Record>
struct ContactList
{
    Record* head = nullptr;
    Record* tail = nullptr;
    int count = 0;

    void Clear() { *this = {}; }
    void Append(Record& record)
    {
        record.prev = tail;
        record.next = nullptr;
        (tail ? tail->next : head) = &record;
        tail = &record;
        ++count;
    }
    void Remove(Record& record)
    {
        (record.prev ? record.prev->next : head) = record.next;
        (record.next ? record.next->prev : tail) = record.prev;
        --count;
    }

    struct Iterator
    {
        Record* record;
        Record& operator*() const { return *record; }
        Iterator& operator++()
        {
            record = record->next;
            return *this;
        }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {head}; }
    Iterator end() const { return {nullptr}; }
};

/// A contact that a body answers as a whole.
struct Contact
{
    Contact* next = nullptr;
    Contact* prev = nullptr;
    cBody* body = nullptr;
    cBody* otherBody = nullptr; ///< null for the ground
    Vector3 offset;             ///< of the touching point from the body's position
    Vector3 otherOffset;        ///< the same from the other body's position
    Vector3 normal;             ///< points from the other party towards the body
    float depth = 0;            ///< how far the shapes overlap now, metres
    float depthAtStart = 0;     ///< how far they did before this sub-step's movement
    float gap = 0;              ///< how far they are still apart, metres
    int material = 0;           ///< of the ground, 0 to 13
    float friction = 0;
    float restitution = 0;

    // Worked out by the body.
    Vector3 relativeVelocity;
    float normalSpeed = 0;        ///< negative while the two approach
    float reboundSpeed = 0;       ///< at which the two are to part
    float accumulatedImpulse = 0; ///< along the normal, in this sub-step; of contacts with the ground
};

/// A contact that a wheel answers with its suspension.
struct SkinContact
{
    SkinContact* next = nullptr;
    SkinContact* prev = nullptr;
    cWheel* owner = nullptr;
    cBody* ownerBody = nullptr;
    cBody* otherBody = nullptr;
    Vector3 offset;
    Vector3 otherOffset;
    Plane plane;
    float depth = 0;
    float depthAtStart = 0;
    int material = 0;
    int bump = 0;        ///< profile of the ground, 0 to 5
    bool onEdge = false; ///< beside the triangle, where its edge is nearest
    float friction = 0;
    float restitution = 0;
};

/// Takes every contact back. The lists that held them must be cleared too: cBody::BeginStep.
void ResetContacts();

/// Null when the sub-step has no room for more; the caller then does without the contact.
Contact* AllocateContact(cBody& body, cBody* otherBody = nullptr);
SkinContact* AllocateSkinContact(cWheel& owner, cBody& ownerBody, cBody* otherBody = nullptr);

/// Hands a filled contact to its body, and its mirror image to the other body.
void LinkContact(Contact& contact);
/// Hands a filled contact to its wheel, and its mirror image to the other body.
void LinkSkinContact(SkinContact& contact);
