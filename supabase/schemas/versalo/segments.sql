-- The texts of one file in one language. What follows from a change, such as the figures, the memory and the history,
-- is written with it.

-- Segments by their numbers, or some of them, as lists in the order of the columns below: 50,000 come within a second.
create or replace function public.versalo_read_segments(p_translation_id uuid, p_after int default 0, p_until int default 5000, p_ids uuid[] default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (select from public.versalo_translations where id = p_translation_id and is_open and workspace_id = any (app.my_workspaces())) then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  elsif p_until - p_after > 5000 or cardinality(p_ids) > 5000 then
    raise exception 'At most 5,000 segments can be read at once.' using errcode = 'PT413';
  end if;
  return (
    select coalesce(jsonb_agg(jsonb_build_array(id, segment_number, plural_form, source_text, target_text, status, match_percent, notes,
      context_before, context_after, tags, word_count, char_count, review_status, revision_type, created_at, updated_at, open_status)), '[]')
    from public.versalo_segments
    where translation_id = p_translation_id and case when p_ids is null then segment_number > p_after and segment_number <= p_until else id = any (p_ids) end);
end $$;
select app.offer('public.versalo_read_segments(uuid,integer,integer,uuid[])', 'authenticated');

-- A confirmation and a verdict are about words, and end with them. What is locked stays as it is, and once it is unlocked again
-- it is what it was before.
create or replace function app.versalo_guard_segment() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status = 'locked' and old.status <> 'locked' then new.open_status := old.status; end if;
  if old.target_text = new.target_text then return new; end if;
  if old.status = 'locked' then raise exception 'This segment is locked. Unlock it first.' using errcode = 'PT409'; end if;
  if old.status = 'confirmed' and new.status = 'confirmed' then new.status := 'translated'; end if;
  new.review_status := null;
  return new;
end $$;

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

-- How many of these segments weren't counted today: who corrects one five times has translated one.
create or replace function app.versalo_first_today(p_workspace_id uuid, p_kind text, p_ids uuid[]) returns bigint
language sql security definer set search_path = '' as $$
  with counted as (
    insert into app.versalo_counted as c (segment_id, kind, day) select id, p_kind, app.workspace_day(p_workspace_id) from unnest(p_ids) id
    on conflict (segment_id, kind) do update set day = excluded.day where c.day <> excluded.day returning 1
  )
  select count(*) from counted
$$;

create or replace function app.versalo_note_day(p_workspace_id uuid, p_user_id uuid, p_confirmed bigint, p_translated bigint, p_tm_added bigint)
returns void language sql security definer set search_path = '' as $$
  insert into public.versalo_daily_figures as f (workspace_id, day, user_id, confirmed, translated, tm_added)
  select p_workspace_id, app.workspace_day(p_workspace_id), p_user_id, p_confirmed, p_translated, p_tm_added
  where p_confirmed + p_translated + p_tm_added > 0
  on conflict (workspace_id, day, user_id) do update
  set confirmed = f.confirmed + excluded.confirmed, translated = f.translated + excluded.translated, tm_added = f.tm_added + excluded.tm_added
$$;

-- Puts confirmed pairs into the memory. The version that one of them corrects goes, unless it is confirmed elsewhere.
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

-- A confirmation that was taken back leaves nothing in the memory, unless the pair is confirmed elsewhere.
create or replace function app.versalo_forget(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  with gone as (delete from app.versalo_remembered where segment_id = any (p_ids) returning memory_id)
  delete from public.versalo_translation_memory m where id in (select memory_id from gone) and project_id is not null
    and not exists (select from app.versalo_remembered where memory_id = m.id and segment_id <> all (p_ids))
$$;

-- A verdict on the very words that its author read, with what they say to it.
create or replace function public.versalo_review(p_segment_id uuid, p_text text, p_verdict text, p_comment text default '') returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  select s.id, s.target_text, s.translation_id, t.project_id into v from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id
  where s.id = p_segment_id and t.is_open and t.workspace_id = any (app.my_workspaces('editor')) for update of s;
  if v.id is null then raise exception 'You may not review this, or it is gone.' using errcode = '42501'; end if;
  if v.target_text <> p_text then
    raise exception 'The translation was changed a moment ago. Read it again before you decide.' using errcode = 'PT409';
  end if;
  update public.versalo_segments set review_status = nullif(p_verdict, '') where id = v.id;
  if p_verdict <> '' then
    insert into public.versalo_segment_comments (segment_id, translation_id, project_id, author_id, comment_text, comment_type, about_text)
    values (v.id, v.translation_id, v.project_id, auth.uid(),
      coalesce(nullif(trim(p_comment), ''), case p_verdict when 'approved' then 'Approved' when 'rejected' then 'Rejected' else 'Changes requested' end),
      case p_verdict when 'approved' then 'review_approve' when 'rejected' then 'review_reject' else 'review_request_change' end, left(p_text, 200000));
  end if;
end $$;
select app.offer('public.versalo_review(uuid,text,text,text)', 'authenticated');

create or replace function app.versalo_place_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  select t.id, t.project_id into new.translation_id, new.project_id
  from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id where s.id = new.segment_id;
  if new.parent_id is not null and not exists (
    select from public.versalo_segment_comments where id = new.parent_id and segment_id = new.segment_id and parent_id is null) then
    raise exception 'The comment that this answers is gone.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- Whoever wrote in the thread or is named hears of a comment; of a verdict, whoever translated the segment last.
create or replace function app.versalo_tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.notify(p, case when new.comment_type = 'comment' then 'commented' else 'reviewed' end, array(
    select author_id from public.versalo_segment_comments where segment_id = new.segment_id and new.comment_type = 'comment'
    union select unnest(app.people_named(p.workspace_id, new.comment_text))
    union (select created_by from public.versalo_segment_revisions where segment_id = new.segment_id and new.comment_type <> 'comment'
      order by created_at desc, id limit 1)),
    jsonb_build_object('message', left(new.comment_text, 500), 'place', 'editor/' || new.translation_id || '?segment=' || new.segment_id))
  from public.versalo_projects p where id = new.project_id;
  return null;
end $$;

-- Begins to have the segments translated that nobody has begun.
create or replace function public.versalo_start_machine(p_translation_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_total int;
  v_id uuid;
begin
  select untranslated into v_total from public.versalo_translations
  where id = p_translation_id and is_open and workspace_id = any (app.my_workspaces('editor'));
  if v_total is null then raise exception 'You may not translate this, or it is gone.' using errcode = '42501'; end if;
  if exists (select from public.versalo_machine_runs where translation_id = p_translation_id and status = 'running') then
    raise exception 'This file is being translated already.' using errcode = 'PT409';
  end if;
  insert into public.versalo_machine_runs (translation_id, total, created_by) values (p_translation_id, v_total, auth.uid()) returning id into v_id;
  perform public.schedule_work('versalo-machine', jsonb_build_object('run_id', v_id, 'lane', v_id));
  return v_id;
end $$;
select app.offer('public.versalo_start_machine(uuid)', 'authenticated');

create or replace function public.versalo_stop_machine(p_run_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_machine_runs set status = 'stopped' where id = p_run_id and status = 'running' and translation_id in (
    select id from public.versalo_translations where workspace_id = any (app.my_workspaces('editor')));
end $$;
select app.offer('public.versalo_stop_machine(uuid)', 'authenticated');

-- The next segments of a run, with their neighbours, and what the model has to know; nothing once it ended.
create or replace function public.versalo_next_for_machine(p_run_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('workspace_id', t.workspace_id, 'project_id', t.project_id, 'user_id', r.created_by, 'from', f.source_language, 'to', t.language,
    'segments', coalesce((
      select jsonb_agg(jsonb_build_object('id', id, 'number', segment_number, 'form', plural_form, 'source', source_text,
        'context_before', context_before, 'context_after', context_after, 'tags', tags) order by segment_number, plural_form)
      from unnest(n.segments)), '[]'),
    'terms', coalesce((
      select jsonb_agg(distinct jsonb_build_object('source', source_term, 'target', target_term))
      from unnest(n.segments) s cross join app.versalo_terms_in(t.workspace_id, f.source_language, t.language, s.source_text)
      where not is_forbidden and target_term <> ''), '[]'))
  from public.versalo_machine_runs r join public.versalo_translations t on t.id = r.translation_id join public.versalo_files f on f.id = t.file_id
  cross join lateral (select array(
    select s from public.versalo_segments s where translation_id = t.id and status = 'untranslated' and target_text = ''
      and (segment_number, plural_form) > (r.last_number, r.last_form) order by segment_number, plural_form limit 20) as segments) n
  where r.id = p_run_id and r.status = 'running' and t.is_open
$$;
select app.offer('public.versalo_next_for_machine(uuid)', 'service_role');

-- Stores what came of them as drafts, where nobody wrote meanwhile.
create or replace function public.versalo_keep_machine(p_run_id uuid, p_texts jsonb, p_number int, p_form int, p_left_out int) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform set_config('app.versalo_user', created_by::text, true) from public.versalo_machine_runs where id = p_run_id;
  update public.versalo_segments s set target_text = x.text, status = 'draft', revision_type = 'mt', match_percent = 0
  from jsonb_to_recordset(p_texts) x (id uuid, text text)
  where s.id = x.id and s.target_text = '' and s.status = 'untranslated'
    and s.translation_id = (select translation_id from public.versalo_machine_runs where id = p_run_id);
  update public.versalo_machine_runs set done = done + jsonb_array_length(p_texts), left_out = left_out + p_left_out, last_number = p_number, last_form = p_form
  where id = p_run_id;
end $$;
select app.offer('public.versalo_keep_machine(uuid,jsonb,integer,integer,integer)', 'service_role');

create or replace function public.versalo_end_machine(p_run_id uuid, p_failure text default null) returns void
language sql security definer set search_path = '' as $$
  update public.versalo_machine_runs set status = case when p_failure is null then 'done' else 'failed' end, failure = left(p_failure, 1000)
  where id = p_run_id and status = 'running'
$$;
select app.offer('public.versalo_end_machine(uuid,text)', 'service_role');
