-- Whoever shows a slide counts on whole elements: one that isn't would take the list of all presentations along.
alter table public.deckora_slides add constraint whole_elements check (
  not elements @? '$[*] ? (@.type() != "object" || !exists(@.id) || !exists(@.content ? (@.type() == "object")) || !exists(@.style ? (@.type() == "object")))'
  and not elements @? '$[*].**.children[*] ? (@.type() != "object" || !exists(@.content ? (@.type() == "object")) || !exists(@.style ? (@.type() == "object")))'
) not valid;
