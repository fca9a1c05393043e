-- Few type all accents, and those who write down speech leave some out: "café" is found by "cafe", "отчёт" by "отчет".
alter table public.gatheron_segments drop column words;
alter table public.gatheron_segments add column words tsvector generated always as (
  to_tsvector('simple', regexp_replace(normalize(regexp_replace(normalize(text, nfd), '[\u0300-\u036f]', '', 'g'), nfkc),
    '([\u3040-\u30ff\u3400-\u9fff\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]+)', ' \1 ', 'g'))) stored;
create index on public.gatheron_segments using gin (words) with (fastupdate = off);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.deleted_recordings(p_workspace_id uuid) returns table (id uuid, title text, duration_seconds int, deleted_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select r.id, r.title, r.duration_seconds, r.deleted_at from public.gatheron_recordings r
  where r.workspace_id = p_workspace_id and r.deleted_at is not null
    and (r.created_by = auth.uid() and r.workspace_id = any (app.my_workspaces()) or not r.is_private and r.workspace_id = any (app.my_workspaces('admin')))
  order by r.deleted_at desc, r.id limit 200
$$;

select app.offer('public.deleted_recordings(uuid)', 'authenticated');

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
set check_function_bodies = on;
-- End of the functions.
