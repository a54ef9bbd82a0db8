#pragma once

namespace orvessa {

// Ids of the server's messages, as far as the program gives them a name. The texts of all messages are in the delivered
// tables. Lists that only recognise answers contain further ids as plain numbers.
struct MessageId {
  enum : int {
    Announced = 1,
    Done = 4,
    NoRoom = 129,
    NobodyOfThatName = 145,
    TitleGiven = 214,
    NoSuchClan = 234,
    CrestNeedsLevel = 272,
    NotEnoughMoney = 279,
    NotEnoughItems = 351,
    Sold = 378,
    TooHeavy = 422,
    NoAlliance = 465,
    AllianceOffered = 511,
    ClanDissolving = 552,
    Bought = 559,
    Blocked = 617,
    Unblocked = 618,
    SignedUpForSiege = 637,
    NotAllowed = 794,
    TattooRefused = 899,
    NoRoomForTattoo = 900,
    BlockingAll = 961,
    NotBlockingAll = 962,
    OpenDoorQuestion = 1140,
    CloseDoorQuestion = 1141,
    CannotWearTogether = 1368,
    RevivalQuestion = 1510,
    WarDeclared = 1562,
    WarEnded = 1567,
    NoWarWithAllies = 1569,
    ExchangeDone = 1656,
    CrestSaved = 1663,
    CrestDeleted = 1861,
    DuelCountdown = 1945,
    NotEnoughForPostage = 2975,
    NotEnoughForParcel = 2980,
    RecipientNotFound = 3002,
    ContactAdded = 3214,
    ContactRefused = 3217,
  };
};

}  // namespace orvessa
