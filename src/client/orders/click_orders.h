#pragma once

#include "client/orders/click_plan.h"
#include "client/orders/order_issuer.h"

namespace vh::client {

// Turns the plan into commands, one action after the other. Units that go to a point get places of their own
// around it.
Reply issueClickPlan(OrderIssuer& orders, const Moment& m, const ClickPlan& plan);

}  // namespace vh::client
