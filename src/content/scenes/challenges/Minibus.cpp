#include "content/scenes/challenges/Challenges.h"

void content::AddMinibusCard() {}
