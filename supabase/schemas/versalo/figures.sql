-- In whole percent. What isn't done to the last one never reads as 100.
create or replace function app.versalo_share(p_count numeric, p_all numeric) returns numeric language sql immutable set search_path = '' as $$
  select case when coalesce(p_all, 0) = 0 then 0 when p_count < p_all then least(99, round(100 * p_count / p_all)) else 100 end
$$;

-- How a workspace's translations stand, for its figures.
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
