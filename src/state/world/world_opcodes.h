/*
 * Names the numbers by which decoders recognise server packets and with which request builders
 * start client packets. The two directions have separate structs, so a name must be qualified with
 * its direction.
 */
#pragma once

#include "state/opcodes.h"

namespace orvessa {

// Opcodes of the server's packets about the world.
struct WorldOpcode {
  // The enum is unscoped and based on int, so its values can be compared with a packet's first
  // byte or key without a cast.
  enum : int {
    Die = 0x00,
    Revive = 0x01,
    // GroundItem and DropItem carry similar data in different layouts; ReadGroundItem handles
    // both.
    GroundItem = 0x05,
    DeleteObject = 0x08,
    NpcInfo = 0x0C,
    DropItem = 0x16,
    PickUp = 0x17,
    StatusUpdate = 0x18,
    Teleport = 0x22,
    SocialAction = 0x27,
    MoveType = 0x28,
    WaitType = 0x29,
    MoveToLocation = 0x2F,
    UserInfo = 0x32,
    StopMove = 0x47,
    DoorBinding = 0x4C,
    DoorStatus = 0x4D,
    VehiclePosition = 0x5B,
    VehicleInfo = 0x60,
    StopRotation = 0x61,
    VehicleDeparture = 0x6C,
    GetOnVehicle = 0x6E,
    GetOffVehicle = 0x6F,
    MoveToTarget = 0x72,
    ValidateLocation = 0x79,
    StartRotation = 0x7A,
    MoveOnDeck = 0x7E,
    StopOnDeck = 0x7F,
    PositionOnDeck = 0x80,
    SummonInfo = 0x8B,
    Ride = 0x8C,
    ServerObjectInfo = 0x92,
    StaticObject = 0x9F,
    SellSign = 0xA2,
    BuySign = 0xBF,
    VehicleRunState = 0xC0,
    Title = 0xCC,
    Relation = 0xCE,
    FlyToLocation = 0xD4,
    Dice = 0xDA,
    ManufactureSign = 0xE1,
    ChairSit = 0xED,
    Confirmation = 0xF3,
    // Values built by Extended stand for a sub-opcode. They match the key of a packet, not its
    // first byte alone.
    Primitive = Extended(0x0011),
    CompassZone = Extended(0x0033),
    PackageSign = Extended(0x0081),
    CoupleInvitation = Extended(0x00BD),
    RotationEnd = Extended(0x00C3),
    Cubics = Extended(0x0158),
    OtherPetInfo = Extended(0x015F),
    CharInfo = Extended(0x0255),
    WeatherTimeline = Extended(0x0F10),
    MoveRoute = Extended(0x0F11),
  };
};

// Opcodes of the client's requests in the world.
struct WorldRequestOpcode {
  // Stop and Appearing send their value as the whole packet, so those two must remain plain
  // one-byte opcodes.
  enum : int {
    Move = 0x0F,
    StopMoving = 0x33,
    Appearing = 0x3A,
    BoardVehicle = 0x53,
    LeaveVehicle = 0x54,
    UseAction = 0x56,
    ValidatePosition = 0x59,
    MoveInVehicle = 0x75,
    RestartPoint = 0x7D,
    AnswerConfirmation = 0xC6,
    CoupleReply = Extended(0x0078),
  };
};

}  // namespace orvessa
