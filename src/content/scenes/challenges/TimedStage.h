/*
 * Shares the one road of the timed stage with other code.
 */
#pragma once

namespace content {

class RoadLine;

const RoadLine& TimedStageRoad();

}
