#pragma once

// Lets the client's code use Task, Bytes and DataError without their namespace.
namespace runtime {}
namespace orvessa {
using namespace runtime;
}
