-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.versalo_remove_language(p_translation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.versalo_translations;
begin
  update public.versalo_translations t set is_open = false
  where id = p_translation_id and is_open and workspace_id = any (app.my_workspaces('editor'))
    and exists (select from public.versalo_translations where file_id = t.file_id and is_open and id <> t.id)
  returning * into v;
  if v.id is null then raise exception 'You may not remove this language, or it is the only one of its file.' using errcode = '42501'; end if;
  update public.versalo_files set segment_count = segment_count - v.untranslated - v.draft - v.translated - v.confirmed - v.locked where id = v.file_id;
  perform app.happened(p, 'language_removed', p_details => jsonb_build_object('message', f.original_name))
  from public.versalo_files f join public.versalo_projects p on p.id = f.project_id where f.id = v.file_id;
end $$;

select app.offer('public.versalo_remove_language(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
