-- What was translated once, so that the same words aren't paid for and checked twice.

-- Adds pairs that a service or a person translated: [{"source": "", "target": "", "quality": 70}]. One that is known counts as used, and
-- keeps its better mark.
create or replace function public.remember_translations(
  p_workspace_id uuid, p_from text, p_to text, p_pairs jsonb, p_user_id uuid default null, p_domain text default null, p_project_id uuid default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.versalo_translation_memory as m
    (workspace_id, source_language, target_language, source_text, target_text, quality_score, domain, project_id, created_by)
  select distinct on (r ->> 'source', r ->> 'target') p_workspace_id, p_from, p_to, r ->> 'source', r ->> 'target',
    coalesce((r ->> 'quality')::int, 70), p_domain, p_project_id, p_user_id
  from jsonb_array_elements(p_pairs) r
  where trim(r ->> 'source') <> '' and trim(r ->> 'target') <> '' and length(r ->> 'source') <= 10000 and length(r ->> 'target') <= 20000
  on conflict (workspace_id, source_language, target_language, md5(source_text), md5(target_text)) do update
  set quality_score = greatest(m.quality_score, excluded.quality_score), usage_count = m.usage_count + 1,
    -- A model that says the same again has heard of the newest terms.
    created_at = case when greatest(m.quality_score, excluded.quality_score) < 80 then now() else m.created_at end
$$;
select app.offer('public.remember_translations(uuid,text,text,jsonb,uuid,text,uuid)', 'service_role');

-- Whether a translation that nobody has read, which is one of less than 80, is older than a term that it should have used.
create or replace function app.versalo_is_outdated(m public.versalo_translation_memory) returns boolean
language sql stable security definer set search_path = '' as $$
  select m.quality_score < 80 and exists (
    select from public.versalo_glossary_terms t
    where t.workspace_id = m.workspace_id and t.source_language = m.source_language and t.target_language = m.target_language and t.updated_at > m.created_at
      and not t.is_forbidden and t.target_term <> ''
      and position(lower(t.source_term) in lower(m.source_text)) > 0 and position(lower(t.target_term) in lower(m.target_text)) = 0)
$$;

-- The best translation known of each of these texts, word for word: [{"source": "", "target": ""}].
create or replace function public.recall_translations(p_workspace_id uuid, p_from text, p_to text, p_texts text[]) returns jsonb
language sql security definer set search_path = '' as $$
  with found as (
    select distinct on (source_text) id, source_text, target_text from public.versalo_translation_memory m
    where workspace_id = p_workspace_id and source_language = p_from and target_language = p_to
      and md5(source_text) in (select md5(t) from unnest(p_texts) t) and source_text = any (p_texts) and not app.versalo_is_outdated(m)
    order by source_text, quality_score desc, usage_count desc, created_at desc, id
  ), used as (
    update public.versalo_translation_memory m set usage_count = usage_count + 1 from found f where m.id = f.id
  )
  select coalesce(jsonb_agg(jsonb_build_object('source', source_text, 'target', target_text)), '[]') from found
$$;
select app.offer('public.recall_translations(uuid,text,text,text[])', 'service_role');

-- The words of a text as they are compared: in small letters, and each Chinese, Japanese or Thai sign a word of its own.
create or replace function app.versalo_words(p_text text) returns text[] language sql immutable parallel safe set search_path = '' as $$
  select array(
    select w from regexp_split_to_table(regexp_replace(lower(left(p_text, 1000)), '([\u0e00-\u0e7f\u3040-\u9fff\uac00-\ud7af])', ' \1 ', 'g'), '[^[:alnum:]]+') w
    where w <> '')
$$;

-- Marks of neighbouring words in a text, its ends included, in one workspace and pair of languages: similar sentences share
-- some. Only their first four letters count, so that endings don't matter, and only the eight longest pairs: "of the" stands
-- in too many sentences to lead anywhere.
create or replace function app.versalo_neighbours(p_workspace_id uuid, p_from text, p_to text, p_text text) returns int[]
language sql immutable parallel safe set search_path = '' as $$
  select coalesce(array_agg(distinct mark), '{}') from (
    select hashtext(concat_ws(' ', p_workspace_id, p_from, p_to, left(a, 4), left(b, 4))) as mark
    from (select w as a, lead(w, 1, '$') over (order by n) as b from unnest(array['^'] || app.versalo_words(p_text)) with ordinality o (w, n)) p
    order by length(a) + length(b) desc, a, b limit 8
  ) m
$$;

create or replace function app.versalo_mark_memory() returns trigger language plpgsql set search_path = '' as $$
begin
  new.neighbours := app.versalo_neighbours(new.workspace_id, new.source_language, new.target_language, new.source_text);
  return new;
end $$;

-- Pairs whose source resembles a text, most alike first as far as words tell. How alike they are, the page works out.
create or replace function public.versalo_find_matches(p_workspace_id uuid, p_from text, p_to text, p_text text) returns jsonb
language plpgsql stable security definer set search_path = '' set enable_seqscan = off as $$
declare v_sought constant int[] := app.versalo_neighbours(p_workspace_id, p_from, p_to, p_text);
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  return (
    -- By the marks alone: an index of workspaces would lead through the whole memory.
    with near as materialized (select * from public.versalo_translation_memory where neighbours && v_sought)
    select coalesce(jsonb_agg(to_jsonb(m) - 'neighbours' - 'shared' order by m.shared desc, m.id), '[]') from (
      select m.*, s.shared::float / greatest(cardinality(m.neighbours), cardinality(v_sought)) as shared
      from near m cross join lateral (select count(*) as shared from unnest(m.neighbours) n where n = any (v_sought)) s
      where m.workspace_id = p_workspace_id and m.source_language = p_from and m.target_language = p_to
        and length(m.source_text) between length(p_text) / 3 and length(p_text) * 3 + 10
      order by shared desc, m.usage_count desc, m.id limit 40
    ) m);
end $$;
select app.offer('public.versalo_find_matches(uuid,text,text,text)', 'authenticated');

-- Adds pairs from a file: [{source, target, quality, created_at}]. What is known stays as it is. Answers how many were new.
create or replace function public.versalo_import_memory(p_workspace_id uuid, p_from text, p_to text, p_pairs jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if jsonb_array_length(app.list(p_pairs)) > 5000 then raise exception 'At most 5,000 pairs can be added at once.' using errcode = 'PT413'; end if;
  insert into public.versalo_translation_memory (workspace_id, source_language, target_language, source_text, target_text, quality_score, created_by)
  select distinct on (source, target) p_workspace_id, p_from, p_to, source, target, coalesce(quality, 80), auth.uid()
  from jsonb_to_recordset(p_pairs) r (source text, target text, quality int)
  where trim(source) <> '' and trim(target) <> '' and length(source) <= 10000 and length(target) <= 20000
  on conflict do nothing;
  get diagnostics v_count = row_count;
  perform app.versalo_note_day(p_workspace_id, auth.uid(), 0, 0, v_count);
  return v_count;
end $$;
select app.offer('public.versalo_import_memory(uuid,text,text,jsonb)', 'authenticated');

create or replace function public.versalo_use_match(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.versalo_translation_memory set usage_count = usage_count + 1 where id = p_id and workspace_id = any (app.my_workspaces('editor'))
$$;
select app.offer('public.versalo_use_match(uuid)', 'authenticated');

-- Words or parts of them in what was translated so far, in segments or in the memory; p_term is taken letter by letter. One part
-- of the table is looked through at a time, so that nobody else waits long. Null behind the last part.
create or replace function public.versalo_concordance(
  p_workspace_id uuid, p_term text, p_in text, p_from text default null, p_to text default null, p_part int default 0
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_pattern constant text := '%' || regexp_replace(trim(p_term), '([\\%_])', '\\\1', 'g') || '%';
  v_table constant regclass := case p_in when 'segments' then 'public.versalo_segments' else 'public.versalo_translation_memory' end;
  -- Blocks of the table.
  v_size constant int := 3000;
  v_start constant tid := format('(%s,0)', p_part::bigint * v_size);
  v_end constant tid := format('(%s,0)', (p_part::bigint + 1) * v_size);
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_term) = '' or p_part < 0 or p_part > 100000 or p_part::bigint * v_size >= greatest(1, pg_relation_size(v_table) / 8192) then return null; end if;
  if p_in = 'segments' then
    return (
      select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select s.id, 'segment' as source, s.source_text, s.target_text, f.source_language, t.language as target_language, p.name as project_name,
          f.original_name as file_name, s.status, s.created_at, t.id as translation_id
        from (
          select * from public.versalo_segments where ctid >= v_start and ctid < v_end and (source_text ilike v_pattern or target_text ilike v_pattern)
        ) s join public.versalo_translations t on t.id = s.translation_id
        join public.versalo_files f on f.id = t.file_id join public.versalo_projects p on p.id = t.project_id
        where t.workspace_id = p_workspace_id and t.is_open and t.language = coalesce(p_to, t.language) and f.source_language = coalesce(p_from, f.source_language)
        limit 200
      ) r);
  end if;
  return (
    select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
      select m.id, 'tm' as source, m.source_text, m.target_text, m.source_language, m.target_language, p.name as project_name,
        m.quality_score, m.usage_count, m.created_at
      from (
        select * from public.versalo_translation_memory where ctid >= v_start and ctid < v_end and workspace_id = p_workspace_id
          and (source_text ilike v_pattern or target_text ilike v_pattern)
      ) m left join public.versalo_projects p on p.id = m.project_id and p.workspace_id = m.workspace_id
      where m.source_language = coalesce(p_from, m.source_language) and m.target_language = coalesce(p_to, m.target_language)
      order by m.usage_count desc limit 200
    ) r);
end $$;
select app.offer('public.versalo_concordance(uuid,text,text,text,text,integer)', 'authenticated');

-- A text as the analysis compares it: capitals and blanks around it don't matter.
create or replace function app.versalo_said(p_text text) returns text language sql immutable parallel safe set search_path = '' as $$
  select md5(lower(btrim(p_text, E' \t\r\n')))
$$;

-- The segments of a file whose words the memory knows, but for what was translated in this file itself: its work would
-- count as done before it began.
create or replace function public.versalo_known_segments(p_translation_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
begin
  select t.id, t.workspace_id, t.project_id, f.source_language, t.language, f.created_at into v
  from public.versalo_translations t join public.versalo_files f on f.id = t.file_id
  where t.id = p_translation_id and t.is_open and t.workspace_id = any (app.my_workspaces());
  if v.id is null then raise exception 'You may not read this, or it is gone.' using errcode = '42501'; end if;
  return array(
    select s.id from public.versalo_segments s where s.translation_id = v.id and exists (
      select from public.versalo_translation_memory m where m.workspace_id = v.workspace_id and m.source_language = v.source_language
        and m.target_language = v.language and app.versalo_said(m.source_text) = app.versalo_said(s.source_text) and m.quality_score > 0
        and (m.created_at < v.created_at or m.project_id is distinct from v.project_id or exists (
          select from app.versalo_remembered r join public.versalo_segments o on o.id = r.segment_id where r.memory_id = m.id and o.translation_id <> v.id))));
end $$;
select app.offer('public.versalo_known_segments(uuid)', 'authenticated');

-- Fills empty segments with what the memory knows word for word, some at a time; the best translation of each. Where the same
-- words may mean another thing, in a context of their own or for another number, it is a proposal, and so is what only a model
-- wrote. Answers how many.
create or replace function public.versalo_fill_known(p_translation_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count int;
begin
  select t.id, t.workspace_id, f.source_language, t.language into v from public.versalo_translations t join public.versalo_files f on f.id = t.file_id
  where t.id = p_translation_id and t.is_open and t.workspace_id = any (app.my_workspaces('editor'));
  if v.id is null then raise exception 'You may not translate this, or it is gone.' using errcode = '42501'; end if;
  update public.versalo_segments s set target_text = k.target_text, status = k.status,
    match_percent = case when k.is_read then 100 else 0 end, revision_type = case when k.is_read then 'propagate' else 'mt' end
  from (
    select s.id, m.target_text, m.quality_score >= 80 as is_read, case when m.quality_score >= 80 and s.context_before is null and not exists (
      select from public.versalo_segments p where p.translation_id = s.translation_id and p.segment_number = s.segment_number and p.plural_form = 1
    ) then 'translated' else 'draft' end as status
    from public.versalo_segments s cross join lateral (
      select target_text, quality_score from public.versalo_translation_memory m where m.workspace_id = v.workspace_id
        and m.source_language = v.source_language and m.target_language = v.language and md5(m.source_text) = md5(s.source_text)
        and m.source_text = s.source_text and not app.versalo_is_outdated(m)
      order by quality_score desc, usage_count desc, id limit 1) m
    where s.translation_id = v.id and s.status = 'untranslated' and s.target_text = '' limit 1000
  ) k where s.id = k.id;
  get diagnostics v_count = row_count;
  return v_count;
end $$;
select app.offer('public.versalo_fill_known(uuid)', 'authenticated');
