#pragma once

#include "challenges/rock_crawl/RockCrawlChallenge.h"

namespace content {

class Course;

// A shed for one car, whose shutter rolls up for whoever has finished the crawl. The door is at `ground`, entered along `forward`.
void AddServiceShed(engine::SceneObject& scene, Course& course, engine::Vector3 ground, engine::Vector3 forward,
                    QuorvanGames::Wendmoor::RockCrawl::RockCrawlChallenge& crawl);

}
