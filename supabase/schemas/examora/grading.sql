-- Grading what people wrote without knowing whose it is.

-- Answers that wait, those to one question together and in an order that tells nothing of their writers.
create or replace function public.examora_to_grade(p_workspace_id uuid, p_most int default 50) returns table (
  id uuid, question_id uuid, question text, type text, content jsonb, points numeric, assessment text, answer jsonb, state text, assigned_to text, submitted_at date
) language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id, 'reviewer');
  return query
  select r.id, r.question_id, k.key ->> 'text', k.key ->> 'type', k.shown, (k.key ->> 'points')::numeric, a.title, r.answer,
    -- What the caller has taken up waits for them.
    case when r.is_taken then 'in_review' else 'pending' end, case when r.is_taken then app.person_label(r.claimed_by) end, i.completed_at::date
  from (select *, coalesce(w.claimed_at > now() - interval '30 minutes' and w.claimed_by <> auth.uid(), false) as is_taken from public.examora_responses w where w.id in (
      (select f.id from public.examora_responses f where f.workspace_id = p_workspace_id and f.awaits_grade and f.invitation_id <> all (app.my_own_quizzes())
      order by f.question_id, f.id limit least(p_most, 200))
      -- Whatever comes in before it, somebody stays with the answer that they are at.
      union all select c.id from public.examora_responses c where c.claimed_by = auth.uid() and c.workspace_id = p_workspace_id and c.awaits_grade
        and c.invitation_id <> all (app.my_own_quizzes()))) r
  join public.examora_invitations i on i.id = r.invitation_id join public.examora_assessments a on a.id = i.assessment_id
  join public.examora_papers p on p.id = i.paper_id
  cross join lateral (select p.key -> 'questions' -> r.question_id::text as key,
    jsonb_path_query_first(p.shown, '$.sections[*].questions[*] ? (@.id == $id).content', jsonb_build_object('id', r.question_id)) as shown) k
  order by r.question_id, r.id;
end $$;
select app.offer('public.examora_to_grade(uuid,integer)', 'authenticated');

create or replace function app.examora_answer(p_id uuid) returns public.examora_responses language plpgsql security definer set search_path = '' as $$
declare r public.examora_responses;
begin
  -- The test before its answers, as whoever scores it anew does: otherwise each could wait for the other.
  perform from public.examora_invitations where id = (select invitation_id from public.examora_responses where id = p_id) for update;
  select * into r from public.examora_responses where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id, 'reviewer');
  return r;
end $$;

-- Takes an answer for half an hour, with what helps to judge it: a model answer, hidden cases, a rubric.
create or replace function public.examora_take_up(p_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare r constant public.examora_responses := app.examora_answer(p_id);
begin
  if r.claimed_by is distinct from auth.uid() and r.claimed_at > now() - interval '30 minutes' then
    raise exception '% is grading this answer.', app.person_label(r.claimed_by) using errcode = 'PT409';
  end if;
  update public.examora_responses set claimed_by = auth.uid(), claimed_at = now() where id = r.id;
  return (select jsonb_build_object('solution', solution, 'explanation', explanation) from public.examora_questions where id = r.question_id);
end $$;
select app.offer('public.examora_take_up(uuid)', 'authenticated');

-- With what the grader has seen, its answer and points: another window or a colleague may have changed them meanwhile.
create or replace function public.examora_grade(p_id uuid, p_points numeric, p_note text default null, p_seen jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r constant public.examora_responses := app.examora_answer(p_id);
  v_most constant numeric := (select (key -> 'questions' -> r.question_id::text ->> 'points')::numeric
    from public.examora_papers p join public.examora_invitations i on i.paper_id = p.id where i.id = r.invitation_id);
begin
  if not exists (select from public.examora_invitations where id = r.invitation_id and status = 'completed') then
    raise exception 'This test is still being taken.' using errcode = 'PT409';
  elsif coalesce(p_points not between 0 and v_most, true) then
    raise exception 'Enter between 0 and % points.', v_most using errcode = 'PT422';
  elsif r.graded_at is not null and r.graded_by is distinct from auth.uid() and r.workspace_id <> all (app.my_exam_workspaces()) then
    raise exception '% has graded this answer already.', app.person_label(r.graded_by) using errcode = 'PT409';
  elsif r.answer <> p_seen -> 'answer' then
    raise exception 'Another answer counts here by now. Read it before you grade it.' using errcode = 'PT409';
  elsif p_seen is not null and coalesce(abs(r.points - (p_seen ->> 'points')::numeric) > 0.005, r.points is distinct from (p_seen ->> 'points')::numeric) then
    raise exception 'This answer has % points by now, from %. Look at it again before you change them.',
      coalesce(trim_scale(round(r.points, 2))::text, 'no'), coalesce(app.person_label(r.graded_by), 'its key') using errcode = 'PT409';
  end if;
  update public.examora_responses set points = p_points, grade_note = nullif(trim(p_note), ''), awaits_grade = false, graded_by = auth.uid(), graded_at = now(),
    claimed_by = null, claimed_at = null where id = r.id;
  perform app.examora_score(r.invitation_id);
end $$;
select app.offer('public.examora_grade(uuid,numeric,text,jsonb)', 'authenticated');

-- An answer for the server, which has a model propose points: what was written and what counts, and nobody's name.
create or replace function public.examora_answer_text(p_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare r constant public.examora_responses := app.examora_answer(p_id);
begin
  return (select jsonb_build_object('workspace_id', r.workspace_id, 'question', p.key -> 'questions' -> r.question_id::text ->> 'text',
    'points', p.key -> 'questions' -> r.question_id::text -> 'points', 'answer', r.answer, 'solution', q.solution)
  from public.examora_invitations i join public.examora_papers p on p.id = i.paper_id left join public.examora_questions q on q.id = r.question_id
  where i.id = r.invitation_id);
end $$;
select app.offer('public.examora_answer_text(uuid)', 'authenticated');

-- Counts an answer that came late, or that another window had overtaken, in place of the stored one. That is kept beside in its
-- turn: whoever chose the wrong one goes back.
create or replace function public.examora_take_late(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  l public.examora_late_answers;
  v_former jsonb;
begin
  select * into l from public.examora_late_answers where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(l.workspace_id);
  if l.taken_at is not null then return; end if;
  perform from public.examora_invitations where id = l.invitation_id and status = 'completed' for update;
  if not found then
    raise exception 'This test is still being taken.' using errcode = 'PT409';
  end if;
  select answer into v_former from public.examora_responses where invitation_id = l.invitation_id and question_id = l.question_id;
  update public.examora_late_answers set taken_by = null, taken_at = null
  where invitation_id = l.invitation_id and question_id = l.question_id and taken_at is not null and answer = v_former;
  if not found and not app.examora_is_blank(v_former) then
    insert into public.examora_late_answers (workspace_id, invitation_id, question_id, reason, answer)
    values (l.workspace_id, l.invitation_id, l.question_id, 'replaced', v_former)
    on conflict (invitation_id, question_id, reason) do update set answer = excluded.answer, created_at = now(), taken_by = null, taken_at = null;
  end if;
  update public.examora_late_answers set taken_by = auth.uid(), taken_at = now() where id = l.id;
  insert into public.examora_responses (workspace_id, invitation_id, question_id, answer, writer) values (l.workspace_id, l.invitation_id, l.question_id, l.answer, 'late')
  on conflict (invitation_id, question_id) do update set answer = excluded.answer, writer = 'late', points = null, graded_by = null, graded_at = null, updated_at = now();
  perform app.happened(i, 'late_answer_counted') from public.examora_invitations i where id = l.invitation_id;
  perform app.examora_score(l.invitation_id);
end $$;
select app.offer('public.examora_take_late(uuid)', 'authenticated');

-- What a person makes of the signals.
create or replace function public.examora_judge_risk(p_invitation_id uuid, p_status text, p_level text, p_note text) returns void
language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations;
begin
  select * into i from public.examora_invitations where id = p_invitation_id and candidate_id <> all (app.my_own_candidates()) for update;
  perform app.require_exam(i.workspace_id);
  update public.examora_invitations set risk_status = p_status, risk_level = p_level, risk_note = nullif(trim(p_note), ''), risk_judged_by = auth.uid(), risk_judged_at = now()
  where id = i.id;
  perform app.happened(i, 'signals_judged', '{}', jsonb_build_object('status', p_status));
end $$;
select app.offer('public.examora_judge_risk(uuid,text,text,text)', 'authenticated');
