-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.deckora_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.deckora_presentations d
      on d.id = app.as_id(split_part(path, '/', 4)) and d.workspace_id = app.as_id(split_part(path, '/', 1))
    left join public.deckora_user_templates t on t.id = app.as_id(split_part(path, '/', 4)) and t.user_id = auth.uid()
    where d.id is null and t.id is null or split_part(path, '/', 3) <> 'images')
$$;

create or replace function app.deckora_remove_template_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('deckora-remove-files', jsonb_build_object('paths', array_agg(path)))
  from public.stored_uploads
  where path = any (array(
    select named[1] from regexp_matches(old.slides::text, '([0-9a-f-]{36}/deckora/images/' || old.id || '/[\w.-]+)', 'g') named))
    -- Whoever gave it the id of a deck removes nothing of that.
    and not exists (select from public.deckora_presentations where id = old.id)
  having count(*) > 0;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger remove_files after delete on public.deckora_user_templates
  for each row execute function app.deckora_remove_template_files();
