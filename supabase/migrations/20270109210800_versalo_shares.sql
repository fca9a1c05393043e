-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.versalo_share(p_count numeric, p_all numeric) returns numeric language sql immutable set search_path = '' as $$
  select case when coalesce(p_all, 0) = 0 then 0 when p_count < p_all then least(99, round(100 * p_count / p_all)) else 100 end
$$;

create or replace function public.versalo_figures(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  return (
    with t as materialized (
      select t.*, untranslated + draft + translated + confirmed + locked as segments,
        untranslated_words + draft_words + translated_words + confirmed_words + locked_words as words, f.source_language
      from public.versalo_translations t join public.versalo_files f on f.id = t.file_id where t.workspace_id = p_workspace_id and t.is_open
    )
    select jsonb_build_object(
      'overview', (select jsonb_build_object(
        'totalProjects', (select count(*) from public.versalo_projects where workspace_id = p_workspace_id and removed_at is null),
        'totalFiles', count(distinct file_id), 'totalSegments', coalesce(sum(segments), 0), 'totalWords', coalesce(sum(words), 0),
        'totalTMEntries', (select count(*) from public.versalo_translation_memory where workspace_id = p_workspace_id),
        'totalGlossaryTerms', (select count(*) from public.versalo_glossary_terms where workspace_id = p_workspace_id),
        'completionRate', app.versalo_share(sum(confirmed + locked), sum(segments)),
        'untranslatedSegments', coalesce(sum(untranslated), 0), 'draftSegments', coalesce(sum(draft), 0), 'translatedSegments', coalesce(sum(translated), 0),
        'confirmedSegments', coalesce(sum(confirmed), 0), 'lockedSegments', coalesce(sum(locked), 0)) from t),
      'projectAnalytics', (select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select p.id, p.name, p.status, coalesce(sum(t.segments), 0) as "totalSegments", coalesce(sum(t.words), 0) as "totalWords",
          app.versalo_share(sum(t.confirmed + t.locked), sum(t.segments)) as "completionRate"
        from public.versalo_projects p left join t on t.project_id = p.id
        where p.workspace_id = p_workspace_id and p.removed_at is null group by p.id order by p.updated_at desc, p.id limit 500) r),
      'languagePairStats', (select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select source_language as source, language as target, sum(segments) as "segmentCount", sum(confirmed + locked) as "confirmedCount"
        from t group by 1, 2 order by 3 desc, 1, 2) r),
      'dailyActivity', (select jsonb_agg(to_jsonb(r) order by r.date) from (
        select d::date as date, coalesce(sum(f.confirmed), 0) as confirmed, coalesce(sum(f.translated), 0) as translated, coalesce(sum(f.tm_added), 0) as "tmAdded"
        from generate_series(app.workspace_day(p_workspace_id) - 13, app.workspace_day(p_workspace_id), interval '1 day') d
        left join public.versalo_daily_figures f on f.workspace_id = p_workspace_id and f.day = d::date group by d) r)));
end $$;

select app.offer('public.versalo_figures(uuid)', 'authenticated');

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

create or replace function public.versalo_import_terms(p_workspace_id uuid, p_terms jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if jsonb_array_length(app.list(p_terms)) > 5000 then raise exception 'At most 5,000 terms can be added at once.' using errcode = 'PT413'; end if;
  with stored as (
    insert into public.versalo_glossary_terms as g (workspace_id, source_term, target_term, source_language, target_language, definition, part_of_speech,
      category, is_forbidden, exact_match, created_by)
    select distinct on (source_language, target_language, source_term, target_term, category) p_workspace_id, source_term, target_term, source_language,
      target_language, definition, part_of_speech, category, coalesce(is_forbidden, false), coalesce(exact_match, true), auth.uid()
    from jsonb_populate_recordset(null::public.versalo_glossary_terms, p_terms)
    on conflict (workspace_id, source_language, target_language, source_term, target_term, category) do update
    set definition = coalesce(excluded.definition, g.definition), part_of_speech = coalesce(excluded.part_of_speech, g.part_of_speech),
      is_forbidden = excluded.is_forbidden
    returning xmax = 0 as is_new
  )
  select count(*) filter (where is_new) into v_count from stored;
  return v_count;
end $$;

select app.offer('public.versalo_import_terms(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
