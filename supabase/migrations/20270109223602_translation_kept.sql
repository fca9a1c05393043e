-- A file that a newer version followed is cleared in another way than one that somebody deleted.
alter table public.versalo_files drop constraint versalo_files_status_check,
  add constraint versalo_files_status_check check (status in ('importing', 'ready', 'removed', 'replaced'));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function public.versalo_remove_file(p_file_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_files set status = 'removed' where id = p_file_id and workspace_id = any (app.my_workspaces('editor')) and status in ('importing', 'ready');
  if not found then raise exception 'You may not delete this file, or it is gone already.' using errcode = '42501'; end if;
  update public.versalo_translations set is_open = false where file_id = p_file_id;
  perform public.schedule_work('versalo-clear');
end $$;

select app.offer('public.versalo_remove_file(uuid)', 'authenticated');

create or replace function app.versalo_keep_dropped(p_file public.versalo_files, p_ids uuid[]) returns void language sql set search_path = '' as $$
  select public.remember_translations(p_file.workspace_id, p_file.source_language, t.language, jsonb_agg(jsonb_build_object(
    'source', s.source_text, 'target', s.target_text, 'quality', case when s.status = 'draft' then 70 else 80 end)), p_project_id => p_file.project_id)
  from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id
  where s.id = any (p_ids) and s.target_text <> '' and s.status <> 'confirmed'
    and not exists (select from public.versalo_segments n where n.former_id = s.id)
  group by t.language
$$;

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
set check_function_bodies = on;
-- End of the functions.
