-- The segment of an earlier version of the file whose translation it took over, and what a locked one was before.
alter table public.versalo_segments add column former_id uuid,
  add column open_status text check (open_status in ('untranslated', 'draft', 'translated', 'confirmed'));
create index on public.versalo_segments (former_id) where former_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function versalo_open_file(uuid,integer);

create or replace function public.versalo_begin_languages(p_file_id uuid, p_languages text[]) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.versalo_files;
begin
  select * into v from public.versalo_files where id = p_file_id and status = 'ready';
  perform app.versalo_project(v.project_id);
  insert into public.versalo_translations (workspace_id, project_id, file_id, language)
  select v.workspace_id, v.project_id, v.id, l from unnest(p_languages) l on conflict (file_id, language) do nothing;
  if (select count(*) from public.versalo_translations where file_id = v.id) > 50 then
    raise exception 'A file can have at most 50 languages.' using errcode = 'PT422';
  end if;
end $$;

select app.offer('public.versalo_begin_languages(uuid,text[])', 'authenticated');

create or replace function app.versalo_coming_file(p_file_id uuid) returns public.versalo_files
language plpgsql stable security definer set search_path = '' as $$
declare v public.versalo_files;
begin
  select * into v from public.versalo_files f where id = p_file_id and (status = 'importing' and created_by = auth.uid()
    or status = 'ready' and exists (select from public.versalo_translations where file_id = f.id and not is_open));
  if v.id is null then raise exception 'This file isn’t coming in any more. Add it again.' using errcode = '42501'; end if;
  perform app.versalo_project(v.project_id);
  return v;
end $$;

create or replace function public.versalo_add_units(p_file_id uuid, p_units jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v constant public.versalo_files := app.versalo_coming_file(p_file_id);
begin
  if jsonb_array_length(app.list(p_units)) > 5000 then raise exception 'At most 5,000 texts can be added at once.' using errcode = 'PT413'; end if;
  perform set_config('app.is_staging', 'on', true);
  -- What was sent twice, since its answer was lost, counts once.
  insert into public.versalo_segments (translation_id, segment_number, plural_form, source_text, target_text, status, match_percent,
    context_before, context_after, tags, word_count, char_count, notes, review_status, revision_type, open_status, former_id)
  select t.id, u.number, coalesce(u.form, 0), u.source, k.target,
    case when k.is_same then o.status when k.target = '' then 'untranslated' when o.target_text <> '' or u.draft then 'draft' else 'translated' end,
    case when k.is_same then o.match_percent when k.target = '' then 0 when o.target_text <> '' then coalesce(u.percent, 0) when u.draft then 0 else 100 end,
    u.before, u.after, coalesce(u.tags, '{}'), u.words, u.chars,
    o.notes, case when k.is_same then o.review_status end, coalesce(o.revision_type, 'edit'), o.open_status, o.id
  from jsonb_to_recordset(p_units) u (number int, form int, source text, target text, draft boolean, "in" text, "only" text, before text, after text,
    tags text[], words int, chars int, former uuid, percent int)
  join public.versalo_translations t on t.file_id = v.id and not t.is_open and t.language = coalesce(u."only", t.language)
  left join public.versalo_segments o on o.id = u.former and o.translation_id in (
    select id from public.versalo_translations where project_id = v.project_id and language = t.language and is_open)
  cross join lateral (select
    coalesce(nullif(o.target_text, ''), case when u."in" = t.language then u.target end, '') as target,
    coalesce(o.source_text = u.source and o.context_before is not distinct from u.before and (o.target_text <> '' or o.status = 'locked'), false) as is_same
  ) k
  on conflict (translation_id, segment_number, plural_form) do nothing;
end $$;

select app.offer('public.versalo_add_units(uuid,jsonb)', 'authenticated');

create or replace function public.versalo_open_file(p_file_id uuid, p_count int, p_languages text[] default null, p_former_id uuid default null)
returns int language plpgsql security definer set search_path = '' as $$
declare
  v constant public.versalo_files := app.versalo_coming_file(p_file_id);
  v_ids constant uuid[] := array(
    select id from public.versalo_translations where file_id = v.id and not is_open and (p_languages is null or language = any (p_languages)));
  v_count int;
begin
  select count(*) into v_count from public.versalo_segments where translation_id = any (v_ids);
  if v_count < p_count then raise exception 'Some of the texts didn’t arrive. Add the file again.' using errcode = 'PT409'; end if;
  if p_former_id is not null then
    -- What colleagues wrote there meanwhile comes along.
    update public.versalo_segments n set target_text = o.target_text, status = o.status, match_percent = o.match_percent, notes = o.notes
    from public.versalo_segments o join public.versalo_translations t on t.id = o.translation_id
    where t.file_id = p_former_id and n.former_id = o.id and n.translation_id = any (v_ids) and o.updated_at > n.created_at
      and n.source_text = o.source_text and n.status <> 'locked' and (n.target_text, n.status) <> (o.target_text, o.status);
    update public.versalo_files set status = 'removed' where id = p_former_id and project_id = v.project_id and status = 'ready';
    if found then
      update public.versalo_translations set is_open = false where file_id = p_former_id;
      perform public.schedule_work('versalo-clear');
    end if;
  end if;
  perform app.versalo_count(v_ids);
  update public.versalo_translations set is_open = true where id = any (v_ids);
  update public.versalo_files set status = 'ready', segment_count = v.segment_count + v_count where id = v.id;
  update public.versalo_projects set status = 'in_progress' where id = v.project_id and status = 'draft';
  perform app.happened(p, case when p_former_id is not null then 'file_replaced' when v.status = 'ready' then 'language_added' else 'file_added' end,
    p_details => jsonb_build_object('message', v.original_name)) from public.versalo_projects p where id = v.project_id;
  return v_count;
end $$;

select app.offer('public.versalo_open_file(uuid,integer,text[],uuid)', 'authenticated');

create or replace function app.versalo_hand_over(p_ids uuid[]) returns void language plpgsql security definer set search_path = '' as $$
declare
  -- One that was never opened took nothing over.
  v_next constant jsonb := (
    select jsonb_object_agg(n.former_id, jsonb_build_array(n.id, n.translation_id))
    from public.versalo_segments n join public.versalo_translations t on t.id = n.translation_id where n.former_id = any (p_ids) and t.last_number > 0);
begin
  if v_next is null then return; end if;
  update public.versalo_segment_comments c set segment_id = (v_next -> c.segment_id::text ->> 0)::uuid, translation_id = (v_next -> c.segment_id::text ->> 1)::uuid
  where segment_id = any (p_ids) and v_next ? segment_id::text;
  update public.versalo_segment_revisions r set segment_id = (v_next -> r.segment_id::text ->> 0)::uuid where segment_id = any (p_ids) and v_next ? segment_id::text;
  insert into app.versalo_remembered (segment_id, memory_id)
  select (v_next -> segment_id::text ->> 0)::uuid, memory_id from app.versalo_remembered where segment_id = any (p_ids) and v_next ? segment_id::text
  on conflict do nothing;
  insert into app.versalo_counted (segment_id, kind, day)
  select (v_next -> segment_id::text ->> 0)::uuid, kind, day from app.versalo_counted where segment_id = any (p_ids) and v_next ? segment_id::text
  on conflict do nothing;
end $$;

create or replace function public.versalo_clear() returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_file public.versalo_files;
  v_ids uuid[];
begin
  select * into v_file from public.versalo_files
  where status = 'removed' or status = 'importing' and created_at < now() - interval '1 day' order by created_at limit 1;
  if v_file.id is null then
    delete from public.versalo_projects where removed_at is not null and id not in (select project_id from public.versalo_files);
    return '{"paths": [], "is_done": true}';
  end if;
  update public.versalo_files set status = 'removed' where id = v_file.id and status = 'importing';
  perform set_config('app.is_staging', 'on', true);
  v_ids := array(
    select id from public.versalo_segments where translation_id in (select id from public.versalo_translations where file_id = v_file.id) limit 5000);
  perform app.versalo_hand_over(v_ids);
  delete from public.versalo_segments where id = any (v_ids);
  if cardinality(v_ids) = 5000 then return '{"paths": [], "is_done": false}'; end if;
  delete from public.versalo_files where id = v_file.id;
  return jsonb_build_object('paths', jsonb_build_array(v_file.workspace_id || '/versalo/' || v_file.storage_path), 'is_done', false);
end $$;

select app.offer('public.versalo_clear()', 'service_role');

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

create or replace function app.versalo_is_outdated(m public.versalo_translation_memory) returns boolean
language sql stable security definer set search_path = '' as $$
  select m.quality_score < 80 and exists (
    select from public.versalo_glossary_terms t
    where t.workspace_id = m.workspace_id and t.source_language = m.source_language and t.target_language = m.target_language and t.updated_at > m.created_at
      and not t.is_forbidden and t.target_term <> ''
      and position(lower(t.source_term) in lower(m.source_text)) > 0 and position(lower(t.target_term) in lower(m.target_text)) = 0)
$$;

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
        and m.target_language = v.language and md5(m.source_text) = md5(s.source_text) and m.quality_score > 0
        and (m.created_at < v.created_at or m.project_id is distinct from v.project_id or exists (
          select from app.versalo_remembered r join public.versalo_segments o on o.id = r.segment_id where r.memory_id = m.id and o.translation_id <> v.id))));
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

create or replace function app.versalo_guard_segment() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.status = 'locked' and old.status <> 'locked' then new.open_status := old.status; end if;
  if old.target_text = new.target_text then return new; end if;
  if old.status = 'locked' then raise exception 'This segment is locked. Unlock it first.' using errcode = 'PT409'; end if;
  if old.status = 'confirmed' and new.status = 'confirmed' then new.status := 'translated'; end if;
  new.review_status := null;
  return new;
end $$;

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
set check_function_bodies = on;
-- End of the functions.
