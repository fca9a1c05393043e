-- Figures over everything, counted here: a page never reads 20,000 rows to show a number. Each reads what its caller may read.

-- Of each assessment: who was asked, who came to an end, and how they did.
create or replace function public.examora_assessment_figures(p_workspace_id uuid) returns table (
  assessment_id uuid, invited bigint, running bigint, completed bigint, scored bigint, passed bigint, average numeric, bands bigint[]
) language sql stable set search_path = '' as $$
  select i.assessment_id, count(*), count(*) filter (where i.status = 'started'), count(*) filter (where i.status = 'completed'), count(i.score),
    count(*) filter (where i.passed), round(avg(i.score), 1),
    array[count(*) filter (where i.score <= 20), count(*) filter (where i.score > 20 and i.score <= 40), count(*) filter (where i.score > 40 and i.score <= 60),
      count(*) filter (where i.score > 60 and i.score <= 80), count(*) filter (where i.score > 80)]
  from public.examora_invitations i where i.workspace_id = p_workspace_id and i.status <> 'revoked' group by 1
$$;
select app.offer('public.examora_assessment_figures(uuid)', 'authenticated');

-- What stands behind the entries of the sidebar, and over the lists.
create or replace function public.examora_counts(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'tests', (select count(*) from public.examora_tests where workspace_id = p_workspace_id),
    'questions', (select count(*) from public.examora_questions where workspace_id = p_workspace_id and test_id is null),
    'assessments', (select count(*) from public.examora_assessments where workspace_id = p_workspace_id and status = 'active'),
    'candidates', (select coalesce(jsonb_object_agg(status, count), '{}') from (
      select status, count(*) from public.examora_candidates where workspace_id = p_workspace_id group by 1) s),
    'invitations', (select coalesce(jsonb_object_agg(status, count), '{}') from (
      select status, count(*) from public.examora_invitations where workspace_id = p_workspace_id group by 1) s),
    'to_review', (select count(*) from public.examora_results where workspace_id = p_workspace_id and reviewed_by is null),
    'to_grade', app.examora_waiting(p_workspace_id))
$$;
select app.offer('public.examora_counts(uuid)', 'authenticated');

-- Reviewers know how much there is to grade, and nothing of whose it is.
create or replace function app.examora_waiting(p_workspace_id uuid) returns bigint language sql stable security definer set search_path = '' as $$
  select count(*) from public.examora_responses
  where workspace_id = p_workspace_id and awaits_grade and p_workspace_id = any (app.my_exam_workspaces('reviewer')) and invitation_id <> all ((select app.my_own_quizzes())::uuid[])
$$;
grant execute on function app.examora_waiting(uuid) to authenticated;

-- A row for each day on which something happened.
create or replace function public.examora_days(p_workspace_id uuid, p_since date default null) returns table (
  day date, invited bigint, started bigint, completed bigint, passed bigint, scored bigint, points numeric, candidates bigint
) language sql stable set search_path = '' as $$
  with z as (select app.workspace_zone(p_workspace_id) as zone), event as (
    select (created_at at time zone zone)::date as day, 'invited' as kind, null::numeric as score, null::boolean as passed from public.examora_invitations, z where workspace_id = p_workspace_id
    union all select (started_at at time zone zone)::date, 'started', null, null from public.examora_invitations, z where workspace_id = p_workspace_id and started_at is not null
    union all select (completed_at at time zone zone)::date, 'completed', score, i.passed from public.examora_invitations i, z where workspace_id = p_workspace_id and completed_at is not null
    union all select (created_at at time zone zone)::date, 'candidate', null, null from public.examora_candidates, z where workspace_id = p_workspace_id
  )
  select e.day, count(*) filter (where kind = 'invited'), count(*) filter (where kind = 'started'), count(*) filter (where kind = 'completed'),
    count(*) filter (where e.passed), count(score), coalesce(sum(score), 0), count(*) filter (where kind = 'candidate')
  from event e where e.day >= coalesce(p_since, '-infinity') group by 1 order by 1
$$;
select app.offer('public.examora_days(uuid,date)', 'authenticated');

-- How results spread, of one assessment or all: ten bands, and the marks below which a part of the people stays.
create or replace function public.examora_spread(p_workspace_id uuid, p_assessment_id uuid default null, p_since date default null) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('count', count(score), 'average', round(avg(score), 1), 'passed', count(*) filter (where passed),
    'p25', round(percentile_cont(0.25) within group (order by score)::numeric, 1), 'p50', round(percentile_cont(0.5) within group (order by score)::numeric, 1),
    'p75', round(percentile_cont(0.75) within group (order by score)::numeric, 1), 'p90', round(percentile_cont(0.9) within group (order by score)::numeric, 1),
    'buckets', array(select coalesce(n, 0) from generate_series(1, 10) b left join (
      select least(greatest(ceil(s / 10), 1), 10) as band, count(*) as n from unnest(array_agg(score) filter (where score is not null)) s group by 1
    ) s on band = b order by b))
  from public.examora_invitations
  where workspace_id = p_workspace_id and status = 'completed' and (p_assessment_id is null or assessment_id = p_assessment_id)
    and (p_since is null or completed_at >= (select p_since::timestamp at time zone app.workspace_zone(p_workspace_id)))
$$;
select app.offer('public.examora_spread(uuid,uuid,date)', 'authenticated');

-- The marks below which a part of the people stays, in each assessment and in each of the last six months.
create or replace function public.examora_benchmarks(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with scored as materialized (
    select assessment_id, score, date_trunc('month', completed_at at time zone app.workspace_zone(p_workspace_id))::date as month
    from public.examora_invitations where workspace_id = p_workspace_id and status = 'completed' and score is not null)
  select jsonb_build_object(
    'marks', (select coalesce(jsonb_object_agg(assessment_id, marks), '{}') from (
      select assessment_id, percentile_cont('{0.25,0.5,0.75,0.9}'::float8[]) within group (order by score) as marks from scored group by 1) m),
    'months', (select coalesce(jsonb_agg(jsonb_build_object('month', month, 'average', average, 'p25', marks[1], 'p75', marks[2], 'people', people) order by month), '[]') from (
      select month, round(avg(score), 1) as average, percentile_cont('{0.25,0.75}'::float8[]) within group (order by score) as marks, count(*) as people
      from scored group by 1 order by 1 desc limit 6) t))
$$;
select app.offer('public.examora_benchmarks(uuid)', 'authenticated');

-- Mean scores of the sections by their names, over the workspace or for some candidates.
create or replace function public.examora_sections(p_workspace_id uuid, p_candidate_ids uuid[] default null) returns table (
  candidate_id uuid, section text, average numeric, count bigint
) language sql stable set search_path = '' as $$
  select case when p_candidate_ids is not null then r.candidate_id end, s.key, round(avg(s.value::numeric), 1), count(*)
  from public.examora_results r, jsonb_each_text(r.section_scores) s
  where r.workspace_id = p_workspace_id and (p_candidate_ids is null or r.candidate_id = any (p_candidate_ids)) group by 1, 2 order by 4 desc, 2 limit 500
$$;
select app.offer('public.examora_sections(uuid,uuid[])', 'authenticated');

-- The latest tests that run at this moment, with how far each is, and how many run in all.
create or replace function public.examora_running(p_workspace_id uuid) returns table (
  id uuid, candidate text, assessment text, started_at timestamptz, ends_at timestamptz, seen_at timestamptz, device text, answered bigint, questions int, signals bigint, total int
) language sql stable set search_path = '' as $$
  select i.id, c.name, a.title, i.started_at, i.ends_at, i.seen_at, i.device,
    (select count(*) from public.examora_responses where invitation_id = i.id and not app.examora_is_blank(answer)), cardinality(p.question_ids),
    (select count(*) from public.examora_signals where invitation_id = i.id), i.total
  from (select *, count(*) over ()::int as total from (select id, candidate_id, assessment_id, paper_id, started_at, ends_at, seen_at, device from public.examora_invitations
    where workspace_id = p_workspace_id and status = 'started') s order by started_at desc limit 500) i
  join public.examora_candidates c on c.id = i.candidate_id join public.examora_assessments a on a.id = i.assessment_id join public.examora_papers p on p.id = i.paper_id
  order by i.started_at desc
$$;
select app.offer('public.examora_running(uuid)', 'authenticated');

-- Signals by their kinds, and what people made of them.
create or replace function public.examora_signal_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'types', (select coalesce(jsonb_agg(jsonb_build_object('type', kind, 'count', count) order by count desc, kind), '[]')
      from (select kind, count(*) from public.examora_signals where workspace_id = p_workspace_id group by 1) s),
    'statuses', (select coalesce(jsonb_object_agg(risk_status, count), '{}') from (
      select risk_status, count(*) from public.examora_invitations where workspace_id = p_workspace_id and risk_status is not null group by 1) s),
    'levels', (select coalesce(jsonb_object_agg(risk_level, count), '{}') from (
      select risk_level, count(*) from public.examora_invitations where workspace_id = p_workspace_id and risk_status is not null and risk_level is not null group by 1) s))
$$;
select app.offer('public.examora_signal_figures(uuid)', 'authenticated');

-- The team with how much each has graded.
create or replace function public.examora_team(p_workspace_id uuid) returns table (
  id uuid, user_id uuid, role text, name text, email text, created_at timestamptz, reviews bigint, last_review_at timestamptz
) language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id, 'reviewer');
  return query select t.id, t.user_id, t.role, app.person_label(t.user_id), u.email::text, t.created_at, coalesce(g.count, 0), g.last
  from public.examora_team_members t join auth.users u on u.id = t.user_id
  left join lateral (select count(*) as count, max(graded_at) as last from public.examora_responses where graded_by = t.user_id and workspace_id = p_workspace_id) g on true
  where t.workspace_id = p_workspace_id order by t.created_at, t.id;
end $$;
select app.offer('public.examora_team(uuid)', 'authenticated');

-- What happened in the app, the latest first: all of it, or some kinds, each a table and its event. From app.examora_log: that
-- works out once what the caller may read, and not for each line.
create or replace function public.examora_log(
  p_workspace_id uuid, p_event text default null, p_search text default null, p_before bigint default null, p_most int default 100,
  p_kinds text[] default null
) returns setof public.history language plpgsql stable set search_path = '' as $$
declare v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
begin
  return query select * from app.examora_log
  where workspace_id = p_workspace_id and (p_event is null or event = p_event) and (p_kinds is null or record_table || ' ' || event = any (p_kinds))
    and (p_before is null or id < p_before) and (v_search is null or concat_ws(e'\n', record_title, actor_name) ilike v_search)
  order by id desc limit least(p_most, 1000);
end $$;
select app.offer('public.examora_log(uuid,text,text,bigint,integer,text[])', 'authenticated');
