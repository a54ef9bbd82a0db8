/*
 * Builds the client's packets for augmenting an item and for removing an augmentation. Requests
 * about an item share the helper Item, which puts the checked object id first. They only encode;
 * AugmentStore tracks which operation is under way and matches the answers to it.
 */
#pragma once

#include "state/augmentation/augment_store.h"
#include "state/requests.h"

namespace orvessa {

struct AugmentRequest {
  enum : int {
    ConfirmTarget = Extended(0x26),
    ConfirmRefiner = Extended(0x27),
    Roll = Extended(0x3E),
    ConfirmRemove = Extended(0x3F),
    Remove = Extended(0x40),
    Close = Extended(0x248),
    Apply = Extended(0x249)
  };
};

struct AugmentRequests {
  static Bytes ConfirmTarget(std::int32_t objectId) { return Item(AugmentRequest::ConfirmTarget, objectId).Bytes(); }
  static Bytes ConfirmRefiner(std::int32_t target, std::int32_t refiner) {
    return Item(AugmentRequest::ConfirmRefiner, target).D(Id(refiner)).Bytes();
  }
  // Needs object ids, not item ids, for both the target and the stone.
  static Bytes Roll(std::int32_t target, std::int32_t refiner) {
    return Item(AugmentRequest::Roll, target).D(Id(refiner)).C(0).Bytes();
  }
  // The three values go out as given. AugmentStore accepts a success only if the server names the
  // same three.
  static Bytes Apply(std::int32_t target, const AugmentOption& candidate) {
    return Item(AugmentRequest::Apply, target).D(candidate.first).D(candidate.second).D(candidate.third).Bytes();
  }
  static Bytes ConfirmRemove(std::int32_t objectId) { return Item(AugmentRequest::ConfirmRemove, objectId).Bytes(); }
  static Bytes Remove(std::int32_t objectId) { return Item(AugmentRequest::Remove, objectId).Bytes(); }
  static Bytes Close() { return BeginRequest(AugmentRequest::Close).C(0).Bytes(); }

 private:
  // Runs before the id is written, so an empty selection, whose object id is 0, is not encoded.
  static std::int32_t Id(std::int32_t id) {
    RequireArgument(id >= 1, "id");
    return id;
  }
  static WireWriter Item(int opcode, std::int32_t objectId) { return BeginRequest(opcode).D(Id(objectId)); }
};

}  // namespace orvessa
