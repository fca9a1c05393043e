-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.versalo_begin_file(p_project_id uuid, p_file jsonb, p_languages text[]) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_project constant public.versalo_projects := app.versalo_project(p_project_id);
  v_id uuid;
begin
  if cardinality(p_languages) not between 1 and 50 then
    raise exception 'Choose the languages that the file is to be translated into.' using errcode = 'PT422';
  elsif p_file ->> 'storage_path' is null or p_file ->> 'storage_path' !~ ('^' || v_project.id || '/[[:alnum:]_-][[:alnum:]_.-]*$') then
    raise exception 'The file doesn’t lie in this project.' using errcode = '42501';
  end if;
  insert into public.versalo_files (workspace_id, project_id, name, original_name, file_type, file_size, storage_path, source_language, metadata, created_by)
  values (v_project.workspace_id, v_project.id, p_file ->> 'name', p_file ->> 'original_name', p_file ->> 'file_type', (p_file ->> 'file_size')::bigint,
    p_file ->> 'storage_path', p_file ->> 'source_language', coalesce(p_file -> 'metadata', '{}'), auth.uid())
  returning id into v_id;
  insert into public.versalo_translations (workspace_id, project_id, file_id, language)
  select v_project.workspace_id, v_project.id, v_id, l from unnest(p_languages) with ordinality o (l, n) group by l order by min(n);
  return v_id;
end $$;

select app.offer('public.versalo_begin_file(uuid,jsonb,text[])', 'authenticated');

create or replace function public.versalo_fill_known(p_translation_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count int;
begin
  select t.id, t.workspace_id, f.source_language, t.language into v from public.versalo_translations t join public.versalo_files f on f.id = t.file_id
  where t.id = p_translation_id and t.is_open and t.workspace_id = any (app.my_workspaces('editor'));
  if v.id is null then raise exception 'You may not translate this, or it is gone.' using errcode = '42501'; end if;
  update public.versalo_segments s set target_text = k.target_text, status = k.status, match_percent = 100, revision_type = 'propagate'
  from (
    select s.id, m.target_text, case when s.context_before is null and not exists (
      select from public.versalo_segments p where p.translation_id = s.translation_id and p.segment_number = s.segment_number and p.plural_form = 1
    ) then 'translated' else 'draft' end as status
    from public.versalo_segments s cross join lateral (
      select target_text from public.versalo_translation_memory m where m.workspace_id = v.workspace_id and m.source_language = v.source_language
        and m.target_language = v.language and md5(m.source_text) = md5(s.source_text) and m.source_text = s.source_text
      order by quality_score desc, usage_count desc, id limit 1) m
    where s.translation_id = v.id and s.status = 'untranslated' and s.target_text = '' limit 1000
  ) k where s.id = k.id;
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.versalo_fill_known(uuid)', 'authenticated');

create or replace function public.versalo_next_for_machine(p_run_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('workspace_id', t.workspace_id, 'project_id', t.project_id, 'user_id', r.created_by, 'from', f.source_language, 'to', t.language,
    'segments', coalesce((
      select jsonb_agg(jsonb_build_object('id', id, 'number', segment_number, 'form', plural_form, 'source', source_text,
        'context_before', context_before, 'context_after', context_after, 'tags', tags) order by segment_number, plural_form)
      from unnest(n.segments)), '[]'),
    'terms', coalesce((
      select jsonb_agg(distinct jsonb_build_object('source', source_term, 'target', target_term))
      from app.versalo_terms_in(t.workspace_id, f.source_language, t.language, (select string_agg(source_text, ' ') from unnest(n.segments)))
      where not is_forbidden and target_term <> ''), '[]'))
  from public.versalo_machine_runs r join public.versalo_translations t on t.id = r.translation_id join public.versalo_files f on f.id = t.file_id
  cross join lateral (select array(
    select s from public.versalo_segments s where translation_id = t.id and status = 'untranslated' and target_text = ''
      and (segment_number, plural_form) > (r.last_number, r.last_form) order by segment_number, plural_form limit 20) as segments) n
  where r.id = p_run_id and r.status = 'running' and t.is_open
$$;

select app.offer('public.versalo_next_for_machine(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
