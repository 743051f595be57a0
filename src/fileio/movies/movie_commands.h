#pragma once

namespace canvora {

// The Movie menu with its dialogs, and all that documents, keys and scripts ask of movies.
void register_movie_commands();

}  // namespace canvora
