/*
 * Keeps one list of menu cards in the order of the calls; a card whose scene is already listed
 * takes the old one's place.
 */
#include "content/scenes/Cards.h"

#include <algorithm>
#include <vector>

namespace {

std::vector<content::MenuCard> cards;

}

void content::AddCard(MenuCard card, engine::Scenes::Builder build) {
    engine::Scenes::Add(card.scene, std::move(build));
    const auto known = std::ranges::find(cards, card.scene, &MenuCard::scene);
    if (known != cards.end()) *known = std::move(card);
    else cards.push_back(std::move(card));
}

std::span<const content::MenuCard> content::Cards() { return cards; }
