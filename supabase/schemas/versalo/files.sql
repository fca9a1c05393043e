-- Files come in parts, and appear when all of them is there; they go in parts, too.

create or replace function app.versalo_project(p_project_id uuid) returns public.versalo_projects
language plpgsql stable security definer set search_path = '' as $$
declare v public.versalo_projects;
begin
  select * into v from public.versalo_projects
  where id = p_project_id and removed_at is null and workspace_id = any (app.my_workspaces('editor'));
  if v.id is null then raise exception 'You may not add files here, or the project is gone.' using errcode = '42501'; end if;
  return v;
end $$;

-- Originals lie at "<workspace>/versalo/<project>/<file>". Translated files are made from them, so each stays as long as its record.
create or replace function app.versalo_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.versalo_projects p
      on p.id = app.as_id(split_part(path, '/', 3)) and p.workspace_id = app.as_id(split_part(path, '/', 1))
    where p.id is null or p_write and exists (
      select from public.versalo_files f where f.project_id = p.id and f.workspace_id || '/versalo/' || f.storage_path = path))
$$;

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

-- Adds languages to a file that is there already. They appear when all their texts are in.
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

-- The caller's file that is still coming in, or one that gets another language.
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

-- Texts of the file, in each of its languages: [{number, source, target, in, only, form, before, after, tags, words, chars, former, percent}].
-- "in" is the language of a translation that came along; what has "only" belongs to one language, as its plural forms do.
-- "former" is the segment of an earlier version of the file. Its translation stays with the same words, and is a proposal for
-- others, which are "percent" alike.
create or replace function public.versalo_add_units(p_file_id uuid, p_units jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v constant public.versalo_files := app.versalo_coming_file(p_file_id);
begin
  if jsonb_array_length(app.list(p_units)) > 5000 then raise exception 'At most 5,000 texts can be added at once.' using errcode = 'PT413'; end if;
  perform set_config('app.is_staging', 'on', true);
  -- What was sent twice, since its answer was lost, counts once.
  insert into public.versalo_segments (translation_id, segment_number, plural_form, source_text, target_text, status, match_percent,
    context_before, context_after, tags, word_count, char_count, notes, review_status, revision_type, open_status, former_id, updated_at)
  select t.id, u.number, coalesce(u.form, 0), u.source, k.target,
    case when k.is_same then o.status when k.target = '' then 'untranslated' when h.target <> '' or u.draft then 'draft' else 'translated' end,
    case when k.is_same then o.match_percent when k.target = '' then 0 when h.target <> '' then coalesce(u.percent, 0) when u.draft then 0 else 100 end,
    u.before, u.after, coalesce(u.tags, '{}'), u.words, u.chars,
    o.notes, case when k.is_same then o.review_status end, coalesce(o.revision_type, 'edit'), o.open_status, o.id,
    -- Words are as old as they are there: by that, a returned file knows what was written here after it went out.
    coalesce(case when h.target <> '' then o.updated_at end, now())
  from jsonb_to_recordset(p_units) u (number int, form int, source text, target text, draft boolean, "in" text, "only" text, before text, after text,
    tags text[], words int, chars int, former uuid, percent int)
  join public.versalo_translations t on t.file_id = v.id and not t.is_open and t.language = coalesce(u."only", t.language)
  left join public.versalo_segments o on o.id = u.former and o.translation_id in (
    select id from public.versalo_translations where project_id = v.project_id and language = t.language and is_open)
  cross join lateral (select case when u."in" = t.language then u.target else '' end as target) f
  -- What the former version brought along, and nobody here touched, follows the file.
  cross join lateral (select case when f.target not in ('', o.target_text) and o.status in ('draft', 'translated')
    and not exists (select from public.versalo_segment_revisions where segment_id in (o.id, o.former_id)) then '' else o.target_text end as target) h
  cross join lateral (select
    coalesce(nullif(h.target, ''), f.target, '') as target,
    coalesce(o.source_text = u.source and o.context_before is not distinct from u.before and (h.target <> '' or o.status = 'locked'), false) as is_same
  ) k
  on conflict (translation_id, segment_number, plural_form) do nothing;
end $$;
select app.offer('public.versalo_add_units(uuid,jsonb)', 'authenticated');

-- All is in: the file appears, or some more of its languages, once the texts are counted. It takes the place of a former version.
create or replace function public.versalo_open_file(p_file_id uuid, p_count int, p_languages text[] default null, p_former_id uuid default null)
returns int language plpgsql security definer set search_path = '' as $$
declare
  v constant public.versalo_files := app.versalo_coming_file(p_file_id);
  v_ids constant uuid[] := array(
    select id from public.versalo_translations where file_id = v.id and not is_open and (p_languages is null or language = any (p_languages)));
  v_count int;
begin
  select count(*) into v_count from public.versalo_segments where translation_id = any (v_ids);
  if v_count < greatest(p_count, 1) then raise exception 'Some of the texts didn’t arrive. Add the file again.' using errcode = 'PT409'; end if;
  if p_former_id is not null then
    -- What colleagues wrote there meanwhile comes along, for changed words as a proposal.
    update public.versalo_segments n set target_text = o.target_text, notes = o.notes,
      status = case when n.source_text = o.source_text then o.status else 'draft' end,
      match_percent = case when n.source_text = o.source_text then o.match_percent else n.match_percent end
    from public.versalo_segments o join public.versalo_translations t on t.id = o.translation_id
    where t.file_id = p_former_id and n.former_id = o.id and n.translation_id = any (v_ids) and o.updated_at > n.created_at and n.status <> 'locked'
      and case when n.source_text = o.source_text then (n.target_text, n.status) <> (o.target_text, o.status) else o.target_text not in ('', n.target_text) end;
    update public.versalo_files set status = 'replaced' where id = p_former_id and project_id = v.project_id and status = 'ready';
    if not found then
      raise exception 'A colleague replaced or deleted the former version a moment ago. Add the file again.' using errcode = 'PT409';
    end if;
    update public.versalo_translations set is_open = false where file_id = p_former_id;
    -- Whoever has an export of it still answers that.
    update public.versalo_exports x set translation_id = n.id
    from public.versalo_translations o join public.versalo_translations n on n.language = o.language and n.id = any (v_ids)
    where o.file_id = p_former_id and x.translation_id = o.id;
    perform public.schedule_work('versalo-clear');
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

-- Counts anew, from the segments themselves.
create or replace function app.versalo_count(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.versalo_translations t set last_number = c.last_number,
    untranslated = c.untranslated, draft = c.draft, translated = c.translated, confirmed = c.confirmed, locked = c.locked,
    untranslated_words = c.untranslated_words, draft_words = c.draft_words, translated_words = c.translated_words,
    confirmed_words = c.confirmed_words, locked_words = c.locked_words
  from (
    select translation_id, max(segment_number) as last_number,
      count(*) filter (where status = 'untranslated') as untranslated, count(*) filter (where status = 'draft') as draft,
      count(*) filter (where status = 'translated') as translated, count(*) filter (where status = 'confirmed') as confirmed,
      count(*) filter (where status = 'locked') as locked,
      coalesce(sum(word_count) filter (where status = 'untranslated'), 0) as untranslated_words,
      coalesce(sum(word_count) filter (where status = 'draft'), 0) as draft_words,
      coalesce(sum(word_count) filter (where status = 'translated'), 0) as translated_words,
      coalesce(sum(word_count) filter (where status = 'confirmed'), 0) as confirmed_words,
      coalesce(sum(word_count) filter (where status = 'locked'), 0) as locked_words
    from public.versalo_segments where translation_id = any (p_ids) group by translation_id
  ) c where c.translation_id = t.id
$$;

-- Takes a file out of sight at once, with all its translations. Thousands of texts go afterwards, in parts.
create or replace function public.versalo_remove_file(p_file_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_files set status = 'removed' where id = p_file_id and workspace_id = any (app.my_workspaces('editor')) and status in ('importing', 'ready');
  if not found then raise exception 'You may not delete this file, or it is gone already.' using errcode = '42501'; end if;
  update public.versalo_translations set is_open = false where file_id = p_file_id;
  perform public.schedule_work('versalo-clear');
end $$;
select app.offer('public.versalo_remove_file(uuid)', 'authenticated');

-- Takes back a language that a file got by mistake. Its texts wait unseen: added again, it goes on with them.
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

create or replace function public.versalo_remove_project(p_project_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_projects set removed_at = now()
  where id = p_project_id and workspace_id = any (app.my_workspaces('editor')) and removed_at is null;
  if not found then raise exception 'You may not delete this project, or it is gone already.' using errcode = '42501'; end if;
  update public.versalo_files set status = 'removed' where project_id = p_project_id;
  update public.versalo_translations set is_open = false where project_id = p_project_id;
  perform public.schedule_work('versalo-clear');
end $$;
select app.offer('public.versalo_remove_project(uuid)', 'authenticated');

-- What was said of segments, and became of them, goes over to those of the newer version of their file.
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

-- A text that a newer version lacks may be back in the next one. What was confirmed of it is in the memory; the rest comes there, too.
create or replace function app.versalo_keep_dropped(p_file public.versalo_files, p_ids uuid[]) returns void language sql set search_path = '' as $$
  select public.remember_translations(p_file.workspace_id, p_file.source_language, t.language, jsonb_agg(jsonb_build_object(
    'source', s.source_text, 'target', s.target_text, 'quality', case when s.status = 'draft' then 70 else 80 end)), p_project_id => p_file.project_id)
  from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id
  where s.id = any (p_ids) and s.target_text <> '' and s.status <> 'confirmed'
    and not exists (
      select from public.versalo_segments n join public.versalo_translations o on o.id = n.translation_id where n.former_id = s.id and o.last_number > 0)
  group by t.language
$$;

-- Deletes some of what was removed, and files that never came in whole. Answers with the originals that nobody needs any
-- more, and whether there is more to do.
create or replace function public.versalo_clear() returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_file public.versalo_files;
  v_ids uuid[];
begin
  select * into v_file from public.versalo_files
  where status in ('removed', 'replaced') or status = 'importing' and created_at < now() - interval '1 day' order by created_at limit 1;
  if v_file.id is null then
    delete from public.versalo_projects where removed_at is not null and id not in (select project_id from public.versalo_files);
    return '{"paths": [], "is_done": true}';
  end if;
  update public.versalo_files set status = 'removed' where id = v_file.id and status = 'importing';
  perform set_config('app.is_staging', 'on', true);
  v_ids := array(
    select id from public.versalo_segments where translation_id in (select id from public.versalo_translations where file_id = v_file.id) limit 5000);
  perform app.versalo_hand_over(v_ids);
  if v_file.status = 'replaced' then perform app.versalo_keep_dropped(v_file, v_ids); end if;
  delete from public.versalo_segments where id = any (v_ids);
  if cardinality(v_ids) = 5000 then return '{"paths": [], "is_done": false}'; end if;
  delete from public.versalo_files where id = v_file.id;
  return jsonb_build_object('paths', jsonb_build_array(v_file.workspace_id || '/versalo/' || v_file.storage_path), 'is_done', false);
end $$;
select app.offer('public.versalo_clear()', 'service_role');

create or replace function app.versalo_plan_clearing() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('versalo-daily', '{}', date_trunc('day', now()) + interval '1 day 3 hours 20 minutes', 'clearing ' || date_trunc('day', now()))
$$;

create or replace function app.versalo_tell_of_project() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then perform app.happened(new, 'created');
  elsif new.removed_at is not null then perform app.happened(new, 'deleted');
  else perform app.happened(new, 'changed', p_details => app.changes(old, new, 'name', 'status', 'deadline'));
  end if;
  return null;
end $$;
