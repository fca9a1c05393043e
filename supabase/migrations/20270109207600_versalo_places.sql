-- When a segment was last counted among those of a day.
create table app.versalo_counted (
  segment_id uuid not null references public.versalo_segments (id) on delete cascade,
  kind text not null check (kind in ('confirmed', 'translated')),
  day date not null,
  primary key (segment_id, kind)
);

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

create or replace function app.versalo_follow_segments() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  -- What the model writes, it writes for whoever asked it.
  v_user constant uuid := coalesce(auth.uid(), app.as_id(current_setting('app.versalo_user', true)));
  v_is_undo constant boolean := current_setting('app.is_undo', true) = 'true';
begin
  if not exists (select from changed_rows n join former_rows o using (id) where (o.target_text, o.status) <> (n.target_text, n.status)) then
    return null;
  end if;

  update public.versalo_translations t set
    untranslated = t.untranslated + d.untranslated, draft = t.draft + d.draft, translated = t.translated + d.translated,
    confirmed = t.confirmed + d.confirmed, locked = t.locked + d.locked,
    untranslated_words = t.untranslated_words + d.untranslated_words, draft_words = t.draft_words + d.draft_words,
    translated_words = t.translated_words + d.translated_words, confirmed_words = t.confirmed_words + d.confirmed_words,
    locked_words = t.locked_words + d.locked_words
  from (
    select translation_id,
      coalesce(sum(n) filter (where status = 'untranslated'), 0) as untranslated, coalesce(sum(n) filter (where status = 'draft'), 0) as draft,
      coalesce(sum(n) filter (where status = 'translated'), 0) as translated, coalesce(sum(n) filter (where status = 'confirmed'), 0) as confirmed,
      coalesce(sum(n) filter (where status = 'locked'), 0) as locked,
      coalesce(sum(n * words) filter (where status = 'untranslated'), 0) as untranslated_words,
      coalesce(sum(n * words) filter (where status = 'draft'), 0) as draft_words,
      coalesce(sum(n * words) filter (where status = 'translated'), 0) as translated_words,
      coalesce(sum(n * words) filter (where status = 'confirmed'), 0) as confirmed_words,
      coalesce(sum(n * words) filter (where status = 'locked'), 0) as locked_words
    from (
      select n.translation_id, s.status, s.n, n.word_count as words from changed_rows n join former_rows o using (id)
      cross join lateral (values (n.status, 1), (o.status, -1)) s (status, n)
      where n.status <> o.status
    ) r group by translation_id
  ) d where d.translation_id = t.id;

  -- Somebody who goes on writing adds to what they began.
  with changed as (
    select n.id, n.target_text, n.status, n.revision_type, o.target_text as former_text, o.status as former_status, t.project_id, r.id as last_id
    from changed_rows n join former_rows o using (id) join public.versalo_translations t on t.id = n.translation_id
    left join lateral (
      select * from public.versalo_segment_revisions r where r.segment_id = n.id order by r.created_at desc, r.id limit 1
    ) r on not v_is_undo and r.created_by = v_user and r.new_text = o.target_text and (n.target_text = o.target_text
      or r.revision_type = 'edit' and n.revision_type = 'edit' and o.status not in ('confirmed', 'locked') and r.created_at > now() - interval '10 minutes')
    where (o.target_text, o.status) <> (n.target_text, n.status)
  ), added_to as (
    update public.versalo_segment_revisions r set new_text = c.target_text, new_status = c.status from changed c where r.id = c.last_id
  )
  insert into public.versalo_segment_revisions (segment_id, project_id, previous_text, new_text, previous_status, new_status, revision_type, created_by)
  select id, project_id, former_text, target_text, former_status, status, case when v_is_undo then 'revert' else revision_type end, v_user
  from changed where last_id is null and former_text <> target_text;

  perform app.versalo_note_day(workspace_id, v_user, app.versalo_first_today(workspace_id, 'confirmed', confirmed),
    app.versalo_first_today(workspace_id, 'translated', translated), 0)
  from (
    select t.workspace_id, array_agg(n.id) filter (where n.status = 'confirmed' and o.status <> 'confirmed') as confirmed,
      array_agg(n.id) filter (where n.status in ('translated', 'confirmed') and o.status in ('untranslated', 'draft')) as translated
    from changed_rows n join former_rows o using (id) join public.versalo_translations t on t.id = n.translation_id
    where n.status <> o.status group by t.workspace_id
  ) d;

  perform app.versalo_remember(array(
    select n.id from changed_rows n join former_rows o using (id) where n.status = 'confirmed' and o.status not in ('confirmed', 'locked')));
  perform app.versalo_forget(array(
    select n.id from changed_rows n join former_rows o using (id)
    where (v_is_undo or n.target_text = '') and o.status = 'confirmed' and n.status not in ('confirmed', 'locked')));
  return null;
end $$;

create or replace function app.versalo_first_today(p_workspace_id uuid, p_kind text, p_ids uuid[]) returns bigint
language sql security definer set search_path = '' as $$
  with counted as (
    insert into app.versalo_counted as c (segment_id, kind, day) select id, p_kind, app.workspace_day(p_workspace_id) from unnest(p_ids) id
    on conflict (segment_id, kind) do update set day = excluded.day where c.day <> excluded.day returning 1
  )
  select count(*) from counted
$$;

create or replace function app.versalo_remember(p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count bigint;
  v_former uuid[];
begin
  if cardinality(p_ids) = 0 then return; end if;
  for v in
    select t.workspace_id, t.project_id, f.source_language, t.language, array_agg(s.id) as ids
    from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id join public.versalo_files f on f.id = t.file_id
    where s.id = any (p_ids) and trim(s.source_text) <> '' and trim(s.target_text) <> '' and length(s.source_text) <= 10000 and length(s.target_text) <= 20000
    group by t.workspace_id, t.project_id, f.source_language, t.language
  loop
    with stored as (
      insert into public.versalo_translation_memory as m
        (workspace_id, source_language, target_language, source_text, target_text, quality_score, project_id, created_by)
      select v.workspace_id, v.source_language, v.language, source_text, target_text, 100, v.project_id, auth.uid()
      from public.versalo_segments where id = any (v.ids) group by source_text, target_text
      on conflict (workspace_id, source_language, target_language, md5(source_text), md5(target_text)) do update
      set quality_score = 100, usage_count = m.usage_count + 1
      returning xmax = 0 as is_new
    )
    select count(*) filter (where is_new) into v_count from stored;
    perform app.versalo_note_day(v.workspace_id, auth.uid(), 0, 0, v_count);

    with now_meant as (
      select s.id as segment_id, m.id as memory_id from public.versalo_segments s join public.versalo_translation_memory m
        on m.workspace_id = v.workspace_id and m.source_language = v.source_language and m.target_language = v.language
        and md5(m.source_text) = md5(s.source_text) and md5(m.target_text) = md5(s.target_text)
      where s.id = any (v.ids)
    ), former as (
      select r.memory_id from app.versalo_remembered r join now_meant n using (segment_id) where r.memory_id <> n.memory_id
    ), kept as (
      insert into app.versalo_remembered as r (segment_id, memory_id) select segment_id, memory_id from now_meant
      on conflict (segment_id) do update set memory_id = excluded.memory_id where r.memory_id <> excluded.memory_id
    )
    select array_agg(memory_id) into v_former from former;
    -- Entries that somebody brought in or wrote by hand belong to no project, and stay.
    delete from public.versalo_translation_memory m
    where id = any (v_former) and project_id is not null and not exists (select from app.versalo_remembered r where r.memory_id = m.id);
  end loop;
end $$;

create or replace function app.versalo_forget(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  with gone as (delete from app.versalo_remembered where segment_id = any (p_ids) returning memory_id)
  delete from public.versalo_translation_memory m where id in (select memory_id from gone) and project_id is not null
    and not exists (select from app.versalo_remembered where memory_id = m.id and segment_id <> all (p_ids))
$$;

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
