#pragma once

// The client's own code says Task, Bytes and DataError without their namespace.
namespace runtime {}
namespace orvessa {
using namespace runtime;
}
