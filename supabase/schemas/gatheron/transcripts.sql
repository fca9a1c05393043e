-- What was said. A recording is written down piece by piece; what is there already stays until the new text is whole, and what
-- people have marked, edited or begun stays for good.

-- Has a recording written down, or once more. What was written before a failure is still there, and isn't paid for twice.
create or replace function public.begin_transcript(p_recording_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.gatheron_recordings set status = 'processing', problem = null where id = p_recording_id and status not in ('processing', 'transcribing', 'analyzing');
  if not found then return; end if;
  perform public.schedule_work('gatheron-transcribe', jsonb_build_object('recording_id', p_recording_id, 'user_id', p_user_id, 'lane', p_recording_id));
end $$;
select app.offer('public.begin_transcript(uuid,uuid)', 'service_role');

create or replace function public.note_spoken(p_recording_id uuid, p_segments jsonb, p_until numeric, p_duration numeric) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.gatheron_drafts (recording_id, until, segments) values (p_recording_id, p_until, p_segments) on conflict (recording_id, until) do nothing;
  update public.gatheron_recordings set status = 'transcribing', duration_seconds = coalesce(round(p_duration)::int, duration_seconds) where id = p_recording_id;
end $$;
select app.offer('public.note_spoken(uuid,jsonb,numeric,numeric)', 'service_role');

-- How far a recording is written down.
create or replace function public.spoken_until(p_recording_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select coalesce(max(until), 0) from app.gatheron_drafts where recording_id = p_recording_id
$$;
select app.offer('public.spoken_until(uuid)', 'service_role');

-- The whole text, in place of what was there. What hangs on the transcript goes by times, and stays.
create or replace function public.end_transcript(p_recording_id uuid, p_language text) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.gatheron_transcripts as t (recording_id, language, is_whole) values (p_recording_id, p_language, true)
  on conflict (recording_id) do update set language = excluded.language, is_whole = true, updated_at = now() returning id into v_id;
  delete from public.gatheron_segments where transcript_id = v_id;
  insert into public.gatheron_segments (transcript_id, position, speaker, start_time, end_time, text, confidence)
  select v_id, row_number() over (order by (s ->> 'start')::numeric, d.until, n) - 1, coalesce(s ->> 'speaker', ''), (s ->> 'start')::numeric, (s ->> 'end')::numeric, s ->> 'text', (s ->> 'confidence')::real
  from app.gatheron_drafts d cross join jsonb_array_elements(d.segments) with ordinality e (s, n)
  where d.recording_id = p_recording_id and trim(s ->> 'text') <> '';
  update public.gatheron_transcripts set speakers = array(select speaker from public.gatheron_segments where transcript_id = v_id and speaker <> '' group by 1 order by min(position)) where id = v_id;
  -- By their places in the former text.
  delete from public.gatheron_sentiment where transcript_id = v_id;
  delete from public.gatheron_topics where transcript_id = v_id;
  delete from app.gatheron_drafts where recording_id = p_recording_id;
  return v_id;
end $$;
select app.offer('public.end_transcript(uuid,text)', 'service_role');

-- The tasks that a model has found, without those that people know already.
create or replace function public.note_action_items(p_recording_id uuid, p_items jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.gatheron_action_items where recording_id = p_recording_id and source = 'ai' and not is_touched;
  insert into public.gatheron_action_items (recording_id, text, priority, assignee_name, due_date, source)
  select p_recording_id, left(i ->> 'text', 2000), coalesce(i ->> 'priority', 'medium'), left(i ->> 'assignee', 200), (i ->> 'due')::date, 'ai'
  from jsonb_array_elements(p_items) i
  where trim(i ->> 'text') <> '' and not exists (
    select from public.gatheron_action_items where recording_id = p_recording_id and app.name_key(text) = app.name_key(left(i ->> 'text', 2000)))
    and not exists (select from app.gatheron_heard_items where recording_id = p_recording_id and heard = app.name_key(left(i ->> 'text', 2000)));
end $$;
select app.offer('public.note_action_items(uuid,jsonb)', 'service_role');

create or replace function public.settle_recording(p_id uuid, p_status text, p_problem text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.gatheron_recordings;
begin
  update public.gatheron_recordings set status = p_status, problem = left(p_problem, 500) where id = p_id and status <> p_status returning * into v;
  if found and p_status in ('ready', 'failed') then
    perform app.notify(v, p_status, array[v.created_by], jsonb_build_object('notice',
      case p_status when 'ready' then 'A recording is written down' else 'A recording could not be written down' end,
      'severity', case p_status when 'ready' then 'info' else 'warning' end));
  end if;
end $$;
select app.offer('public.settle_recording(uuid,text,text)', 'service_role');

create or replace function public.note_analysis(p_transcript_id uuid, p_sentiment jsonb, p_topics jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.gatheron_sentiment where transcript_id = p_transcript_id;
  delete from public.gatheron_topics where transcript_id = p_transcript_id;
  insert into public.gatheron_sentiment (transcript_id, segment_index, sentiment)
  select distinct on (1, 2) p_transcript_id, s.position, m ->> 'sentiment' from jsonb_array_elements(p_sentiment) m
    join public.gatheron_segments s on s.transcript_id = p_transcript_id and s.position = (m ->> 'index')::int;
  insert into public.gatheron_topics (transcript_id, topic, start_time, end_time)
  select p_transcript_id, left(t ->> 'topic', 200), coalesce((t ->> 'start')::numeric, 0), (t ->> 'end')::numeric from jsonb_array_elements(p_topics) t where trim(t ->> 'topic') <> '';
end $$;
select app.offer('public.note_analysis(uuid,jsonb,jsonb)', 'service_role');

-- The recordings that the caller may hear, the latest first.
create or replace function app.heard_transcripts(p_workspace_id uuid, p_most int default null) returns table (id uuid, recording_id uuid, title text, recorded_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select t.id, r.id, r.title, r.recorded_at from public.gatheron_recordings r join public.gatheron_transcripts t on t.recording_id = r.id
  where r.workspace_id = any ((select app.my_workspaces())::uuid[]) and (p_workspace_id is null or r.workspace_id = p_workspace_id) and r.deleted_at is null
    and (not r.is_private or r.created_by = auth.uid() or r.id = any ((select app.recordings_shared_with_me())::uuid[]))
  order by r.recorded_at desc, r.id limit p_most
$$;

-- Chinese, Japanese, Thai, Lao, Burmese and Khmer put no blanks between words, which stand anywhere in a text.
create or replace function app.has_signs(p_text text) returns boolean language sql immutable parallel safe set search_path = '' as $$
  select p_text ~ '[\u3040-\u30ff\u3400-\u9fff\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]'
$$;

-- Each two of these signs that stand side by side, by which such a text is found.
create or replace function app.sign_pairs(p_text text) returns text[] language sql immutable parallel safe set search_path = '' as $$
  select coalesce(array_agg(distinct pair), '{}') from (
    select sign || lead(sign) over (order by n) as pair from unnest(string_to_array(p_text, null)) with ordinality s (sign, n)) p
  where app.has_signs(left(pair, 1)) and app.has_signs(right(pair, 1))
$$;

-- Finds words in everything that the caller may hear, the latest first. What is said all the time is found in the latest
-- recordings; only for the rest does it look through all that was ever said, and there in a part of what has very many hits.
create or replace function public.gatheron_search_transcripts(search_query text, result_limit int default 20, result_offset int default 0, only_workspace uuid default null)
returns table (recording_id uuid, recording_title text, recorded_at timestamptz, speaker text, start_time numeric, text text)
language plpgsql stable security definer set search_path = '' set gin_fuzzy_search_limit = 5000 set enable_seqscan = off set work_mem = '32MB' as $$
declare
  v_limit constant int := greatest(least(result_limit, 100), 0);
  v_query constant tsquery := (
    select to_tsquery('simple', string_agg(quote_literal(word) || case when length(word) > 2 then ':*' else '' end, ' & '))
    -- As the column "words" is made: "отчет" finds "отчёт", and who writes Japanese may type "ＡＰＩ" for "API".
    from (select unnest(tsvector_to_array(to_tsvector('simple',
      normalize(regexp_replace(normalize(left(search_query, 1000), nfd), '[\u0300-\u036f]', '', 'g'), nfkc)))) as word) w);
  v_words constant text[] := array(
    select '%' || regexp_replace(word, '([\\%_])', '\\\1', 'g') || '%' from regexp_split_to_table(trim(left(search_query, 1000)), '\s+') word);
  v_pairs constant text[] := app.sign_pairs(left(search_query, 1000));
  v_count int;
begin
  if app.has_signs(search_query) then
    return query
      select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
      from app.heard_transcripts(only_workspace, 30) t join public.gatheron_segments s on s.transcript_id = t.id
      where s.text ilike all (v_words) order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit offset result_offset;
    get diagnostics v_count = row_count;
    if v_count = v_limit then return; end if;
    perform set_config('gin_fuzzy_search_limit', '0', true);
    return query
      select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
      from (select * from public.gatheron_segments g where app.has_signs(g.text) and app.sign_pairs(g.text) @> v_pairs and g.text ilike all (v_words)) s
      join app.heard_transcripts(only_workspace) t on t.id = s.transcript_id
      order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit - v_count offset result_offset + v_count;
    return;
  end if;
  if v_query is null then return; end if;
  return query
    select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
    from app.heard_transcripts(only_workspace, 30) t join public.gatheron_segments s on s.transcript_id = t.id
    where s.words @@ v_query order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit offset result_offset;
  get diagnostics v_count = row_count;
  if v_count = v_limit then return; end if;
  return query
    select t.recording_id, t.title, t.recorded_at, s.speaker, s.start_time, s.text
    from (select * from public.gatheron_segments g where g.words @@ v_query limit 5000) s join app.heard_transcripts(only_workspace) t on t.id = s.transcript_id
    order by t.recorded_at desc, t.recording_id, s.start_time limit v_limit - v_count offset result_offset + v_count;
end $$;
select app.offer('public.gatheron_search_transcripts(text,int,int,uuid)', 'authenticated');

-- Moods, topics and who spoke for how long, of the last days. Nobody has to load what was said.
create or replace function public.gatheron_insights(p_workspace_id uuid, p_days int) returns jsonb language sql stable set search_path = '' as $$
  with heard as materialized (
    select t.id, r.id as recording_id, r.recorded_at, r.duration_seconds from public.gatheron_transcripts t join public.gatheron_recordings r on r.id = t.recording_id
    where r.workspace_id = p_workspace_id and not r.is_archived and r.recorded_at > now() - make_interval(days => p_days))
  select jsonb_build_object(
    'recordings', (select count(*) from heard), 'seconds', (select coalesce(sum(duration_seconds), 0) from heard),
    'sentiment', (select coalesce(jsonb_object_agg(sentiment, n), '{}') from (select sentiment, count(*) as n from public.gatheron_sentiment where transcript_id in (select id from heard) group by 1) s),
    'topics', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'count', n) order by n desc, name), '[]') from (
      select min(topic) as name, count(distinct transcript_id) as n from public.gatheron_topics where transcript_id in (select id from heard) group by lower(topic) order by 2 desc, 1 limit 15) t),
    'speakers', (select coalesce(jsonb_agg(jsonb_build_object('name', speaker, 'seconds', seconds) order by seconds desc), '[]') from (
      select speaker, round(sum(end_time - start_time)) as seconds from public.gatheron_segments where speaker <> '' and transcript_id in (select id from heard) group by 1 order by 2 desc limit 15) s),
    'weeks', (select coalesce(jsonb_agg(jsonb_build_object('week', week, 'hours', hours) order by week), '[]') from (
      select date_trunc('week', recorded_at at time zone app.workspace_zone(p_workspace_id))::date as week, round(sum(coalesce(duration_seconds, 0)) / 3600.0, 1) as hours from heard group by 1) w))
$$;
select app.offer('public.gatheron_insights(uuid,int)', 'authenticated');

-- A recording for whoever has its link.
create or replace function public.shared_recording(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', r.title, 'company', app.company_name(r.workspace_id), 'recorded_at', r.recorded_at, 'duration_seconds', r.duration_seconds, 'mime_type', r.mime_type,
    'path', r.workspace_id || '/gatheron/' || r.file_url,
    'segments', case l.permission_level when 'view' then (
      select coalesce(jsonb_agg(jsonb_build_object('speaker', s.speaker, 'start_time', s.start_time, 'text', s.text) order by s.position), '[]')
      from public.gatheron_segments s join public.gatheron_transcripts t on t.id = s.transcript_id where t.recording_id = r.id) else '[]' end)
  from public.gatheron_shared_recordings l join public.gatheron_recordings r on r.id = l.recording_id
  where l.id = p_link_id and l.is_public and r.deleted_at is null
$$;
select app.offer('public.shared_recording(uuid)', 'service_role');
