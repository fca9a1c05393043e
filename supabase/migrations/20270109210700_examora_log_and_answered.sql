-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function examora_log(uuid,text,text,bigint,integer);

create or replace function public.examora_log(
  p_workspace_id uuid, p_event text default null, p_search text default null, p_before bigint default null, p_most int default 100,
  p_kinds text[] default null
) returns setof public.history language sql stable set search_path = '' as $$
  select * from public.history where workspace_id = p_workspace_id and app = 'examora' and (p_event is null or event = p_event)
    and (p_kinds is null or record_table || ' ' || event = any (p_kinds))
    and (p_before is null or id < p_before) and (coalesce(p_search, '') = '' or record_title ilike '%' || p_search || '%' or actor_name ilike '%' || p_search || '%')
  order by id desc limit least(p_most, 1000)
$$;

select app.offer('public.examora_log(uuid,text,text,bigint,integer,text[])', 'authenticated');

create or replace function public.examora_to_grade(p_workspace_id uuid, p_most int default 50) returns table (
  id uuid, question_id uuid, question text, type text, content jsonb, points numeric, assessment text, answer jsonb, state text, assigned_to text, submitted_at date
) language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id, 'reviewer');
  return query
  select r.id, r.question_id, k.key ->> 'text', k.key ->> 'type', k.shown, (k.key ->> 'points')::numeric, a.title, r.answer,
    -- What the caller has taken up waits for them.
    case when r.is_taken then 'in_review' else 'pending' end, case when r.is_taken then app.person_label(r.claimed_by) end, i.completed_at::date
  from (select *, coalesce(w.claimed_at > now() - interval '30 minutes' and w.claimed_by <> auth.uid(), false) as is_taken from public.examora_responses w where w.workspace_id = p_workspace_id and w.awaits_grade and w.invitation_id <> all (app.my_own_quizzes())
    order by w.question_id, w.id limit least(p_most, 200)) r
  join public.examora_invitations i on i.id = r.invitation_id join public.examora_assessments a on a.id = i.assessment_id
  join public.examora_papers p on p.id = i.paper_id
  cross join lateral (select p.key -> 'questions' -> r.question_id::text as key,
    jsonb_path_query_first(p.shown, '$.sections[*].questions[*] ? (@.id == $id).content', jsonb_build_object('id', r.question_id)) as shown) k
  order by r.question_id, r.id;
end $$;

select app.offer('public.examora_to_grade(uuid,integer)', 'authenticated');

create or replace function app.examora_is_blank(p_answer jsonb) returns boolean language sql immutable set search_path = '' as $$
  select p_answer is null or p_answer in ('null', '""', '[]', '{}') or coalesce(p_answer ->> 'text' = '', false) or jsonb_typeof(p_answer) = 'string' and trim(p_answer #>> '{}') = ''
$$;

create or replace function app.examora_visit(i public.examora_invitations) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_closed text;
  v_shows boolean;
  v jsonb;
begin
  select * into a from public.examora_assessments where id = i.assessment_id;
  v_closed := app.examora_closed(i, a);
  if v_closed is not null then return jsonb_build_object('state', 'closed', 'reason', v_closed); end if;
  -- A result is for the candidate where each of the tests allows it.
  select bool_and(coalesce(settings ->> 'show_results', 'false') = 'true') into v_shows
  from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p);
  v := jsonb_build_object(
    'id', i.id, 'workspace_id', i.workspace_id, 'title', a.title, 'description', a.description,
    'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(i.workspace_id, 'companyName'), ''),
      (select name from public.workspaces where id = i.workspace_id)),
    'color', coalesce(a.branding ->> 'color', app.examora_setting(i.workspace_id, 'accentColor')), 'logo', app.examora_logo(i.workspace_id),
    'name', (select name from public.examora_candidates where id = i.candidate_id), 'now', clock_timestamp(),
    'notes', app.examora_notes(a),
    'request', (select jsonb_build_object('status', status, 'accommodations', accommodations, 'note', notes)
      from public.examora_requests where invitation_id = i.id order by requested_at desc limit 1),
    'granted', (select coalesce(jsonb_agg(distinct name), '[]') from public.examora_requests r, unnest(accommodations) name where invitation_id = i.id and status = 'approved'));
  if i.status in ('sent', 'opened') then
    return v || jsonb_build_object('state', case when a.scheduled_start > now() then 'early' else 'ready' end, 'starts_at', a.scheduled_start,
      'expires_at', least(i.expires_at, a.scheduled_end), 'welcome', coalesce(nullif(a.welcome_message, ''), app.examora_setting(i.workspace_id, 'customWelcome')),
      'minutes', (select case when not coalesce(bool_or(r.is_unlimited), false) then floor(t.minutes * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes) end
        from (select coalesce(a.time_limit, (select sum(duration_minutes) from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))) as minutes) t
        left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved' group by t.minutes),
      'sections', (select jsonb_agg(jsonb_build_object('title', t.title, 'questions', t.question_count) order by n)
        from jsonb_array_elements(a.tests) with ordinality e (p, n) join public.examora_tests t on t.id::text = p ->> 'test_id'));
  elsif app.examora_is_over(i) then
    return v || jsonb_build_object('state', 'done', 'completion', a.completion_message, 'ended_by', coalesce(i.ended_by, 'time'),
      'result', case when (v_shows or app.examora_setting(i.workspace_id, 'showResultsToCandidate') = 'true') and i.score is not null
        then jsonb_build_object('percentage', i.score, 'passed', i.passed) end);
  end if;
  return v || jsonb_build_object('state', 'running', 'ends_at', i.ends_at,
    'paper', (select shown from public.examora_papers where id = i.paper_id),
    'answers', (select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id));
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Chosen and written answers weren't counted as given.
select app.wake_work('examora-figures', now(), jsonb_build_object('assessment_id', assessment_id))
from (select distinct assessment_id from public.examora_question_figures) f;
