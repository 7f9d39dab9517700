#include "physics/Contacts.h"

#include "physics/Body.h"
#include "physics/bike/Wheel.h"

#include <array>

static std::array<Contact, 1500> contactPool;
static std::array<SkinContact, 400> skinContactPool; ///< ten per wheel of 20 bikes: a wheel without one drops
static int contactCount, skinContactCount;
static int mirrorCount; ///< a contact of two bodies keeps room for its mirror image

void ResetContacts()
{
    contactCount = skinContactCount = mirrorCount = 0;
}

Contact* AllocateContact(cBody& body, cBody* otherBody)
{
    if (contactCount + mirrorCount >= int(contactPool.size()))
        return nullptr;
    Contact& contact = contactPool[contactCount++] = {};
    contact.body = &body;
    contact.otherBody = otherBody;
    mirrorCount += otherBody != nullptr;
    return &contact;
}

SkinContact* AllocateSkinContact(cWheel& owner, cBody& ownerBody, cBody* otherBody)
{
    if (skinContactCount == int(skinContactPool.size()))
        return nullptr;
    SkinContact& contact = skinContactPool[skinContactCount++] = {};
    contact.owner = &owner;
    contact.ownerBody = &ownerBody;
    contact.otherBody = otherBody;
    return &contact;
}

/// The contact as the other body sees it.
template <class Record>
static void LinkMirror(const Record& contact, cBody& body, const Vector3& normal)
{
    Contact* mirror = AllocateContact(*contact.otherBody, &body);
    if (!mirror)
        return;
    mirror->offset = contact.otherOffset;
    mirror->otherOffset = contact.offset;
    mirror->normal = -normal;
    mirror->depth = contact.depth;
    mirror->depthAtStart = contact.depthAtStart;
    mirror->friction = contact.friction;
    mirror->restitution = contact.restitution;
    contact.otherBody->contacts.Append(*mirror);
}

void LinkContact(Contact& contact)
{
    contact.body->contacts.Append(contact);
    if (contact.otherBody)
        LinkMirror(contact, *contact.body, contact.normal);
}

void LinkSkinContact(SkinContact& contact)
{
    contact.owner->contacts.Append(contact);
    if (contact.otherBody)
        LinkMirror(contact, *contact.ownerBody, contact.plane.normal);
}
