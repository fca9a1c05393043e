-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.versalo_known_segments(p_translation_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
begin
  select t.id, t.workspace_id, f.source_language, t.language into v from public.versalo_translations t join public.versalo_files f on f.id = t.file_id
  where t.id = p_translation_id and t.is_open and t.workspace_id = any (app.my_workspaces());
  if v.id is null then raise exception 'You may not read this, or it is gone.' using errcode = '42501'; end if;
  return array(
    select s.id from public.versalo_segments s where s.translation_id = v.id and exists (
      select from public.versalo_translation_memory m where m.workspace_id = v.workspace_id and m.source_language = v.source_language
        and m.target_language = v.language and md5(m.source_text) = md5(s.source_text)));
end $$;

select app.offer('public.versalo_known_segments(uuid)', 'authenticated');

create or replace function public.versalo_fill_known(p_translation_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count int;
begin
  select t.id, t.workspace_id, f.source_language, t.language into v from public.versalo_translations t join public.versalo_files f on f.id = t.file_id
  where t.id = p_translation_id and t.is_open and t.workspace_id = any (app.my_workspaces('editor'));
  if v.id is null then raise exception 'You may not translate this, or it is gone.' using errcode = '42501'; end if;
  update public.versalo_segments s set target_text = k.target_text, status = 'translated', match_percent = 100, revision_type = 'propagate'
  from (
    select s.id, m.target_text from public.versalo_segments s cross join lateral (
      select target_text from public.versalo_translation_memory m where m.workspace_id = v.workspace_id and m.source_language = v.source_language
        and m.target_language = v.language and md5(m.source_text) = md5(s.source_text) and m.source_text = s.source_text
      order by quality_score desc, usage_count desc, id limit 1) m
    where s.translation_id = v.id and s.status = 'untranslated' and s.target_text = '' limit 1000
  ) k where s.id = k.id;
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.versalo_fill_known(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
