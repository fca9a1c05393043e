-- A slide stays in its deck, or an editor could carry it off to one of their own.
create trigger stay before update of presentation_id on public.deckora_slides for each row
  when (new.presentation_id is distinct from old.presentation_id) execute function app.stay_in_workspace();
