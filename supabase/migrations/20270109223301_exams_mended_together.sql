-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_invite(
  p_assessment_id uuid, p_candidate_ids uuid[], p_expires_at timestamptz default null, p_subject text default null, p_body text default null,
  p_again boolean default false
) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_gaps text[];
  v_asked uuid[];
  v_known uuid[];
  v public.examora_invitations[];
begin
  select * into a from public.examora_assessments where id = p_assessment_id for update;
  perform app.require_exam(a.workspace_id);
  v_gaps := app.examora_gaps(a);
  if a.status in ('closed', 'archived') then raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif v_gaps <> '{}' then raise exception 'Nobody can be invited yet. %', v_gaps[1] using errcode = 'PT422';
  elsif a.scheduled_end <= now() then raise exception 'This assessment closed on its last day. Let it close later to invite people.' using errcode = 'PT422';
  elsif p_expires_at <= now() then raise exception 'The invitation would end before it arrives.' using errcode = 'PT422';
  elsif p_expires_at <= a.scheduled_start then raise exception 'The invitation would end before the assessment opens. Let people begin until a later day.' using errcode = 'PT422';
  elsif cardinality(p_candidate_ids) > 1000 then raise exception 'Invite no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  update public.examora_assessments set status = 'active' where id = a.id and status = 'draft';
  if not p_again then
    v_asked := app.examora_known_questions(a);
    v_known := array(select i.candidate_id from public.examora_invitations i join public.examora_papers p on p.id = i.paper_id
      where i.candidate_id = any (p_candidate_ids) and i.status = 'completed' and (i.assessment_id = a.id or p.question_ids && v_asked));
  end if;
  with added as (
    insert into public.examora_invitations (workspace_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, expires_at, created_by)
    select a.workspace_id, a.id, c.id, c.name, c.email, a.title, p_expires_at, auth.uid() from public.examora_candidates c
    where c.id = any (p_candidate_ids) and c.workspace_id = a.workspace_id and c.id <> all (app.my_own_candidates())
      and c.id <> all (coalesce(v_known, '{}'))
    on conflict do nothing returning *)
  select coalesce(array_agg(added::public.examora_invitations), '{}') into v from added;
  if v = '{}' then return 0; end if;
  perform app.examora_guard_practice(a);
  if coalesce(trim(p_body), '') <> '' then
    perform app.examora_write(a.workspace_id, array(select (i).candidate_id from unnest(v) i), 'assessment_invite', p_subject, p_body, a.id);
  end if;
  perform app.happened(v, 'invited', '{}', jsonb_build_object('assessment_id', a.id));
  return cardinality(v);
end $$;

select app.offer('public.examora_invite(uuid,uuid[],timestamptz,text,text,boolean)', 'authenticated');

create or replace function app.examora_answer(p_id uuid) returns public.examora_responses language plpgsql security definer set search_path = '' as $$
declare r public.examora_responses;
begin
  -- The test before its answers, as whoever scores it anew does: otherwise each could wait for the other.
  perform from public.examora_invitations where id = (select invitation_id from public.examora_responses where id = p_id) for update;
  select * into r from public.examora_responses where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id, 'reviewer');
  return r;
end $$;

create or replace function public.examora_take_late(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare l public.examora_late_answers;
begin
  select * into l from public.examora_late_answers where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(l.workspace_id);
  if l.taken_at is not null then return; end if;
  perform from public.examora_invitations where id = l.invitation_id and status = 'completed' for update;
  if not found then
    raise exception 'This test is still being taken.' using errcode = 'PT409';
  end if;
  update public.examora_late_answers set taken_by = auth.uid(), taken_at = now() where id = l.id;
  insert into public.examora_responses (workspace_id, invitation_id, question_id, answer, writer) values (l.workspace_id, l.invitation_id, l.question_id, l.answer, 'late')
  on conflict (invitation_id, question_id) do update set answer = excluded.answer, writer = 'late', points = null, graded_by = null, graded_at = null, updated_at = now();
  perform app.happened(i, 'late_answer_counted') from public.examora_invitations i where id = l.invitation_id;
  perform app.examora_score(l.invitation_id);
end $$;

select app.offer('public.examora_take_late(uuid)', 'authenticated');

create or replace function public.examora_save_questions(p_workspace_id uuid, p_questions jsonb) returns setof public.examora_questions
language plpgsql set search_path = '' as $$
declare
  v jsonb;
  q public.examora_questions;
  v_kept uuid[];
begin
  if jsonb_array_length(p_questions) > 2000 then raise exception 'These are more than 2,000 questions. Bring them in parts.' using errcode = 'PT422'; end if;
  for v in select * from jsonb_array_elements(p_questions) loop
    q := jsonb_populate_record(null::public.examora_questions, v);
    if q.id is null then
      insert into public.examora_questions (workspace_id, test_id, copied_from, type, content, points, difficulty, category, tags, position, explanation, solution)
      values (p_workspace_id, q.test_id, q.copied_from, coalesce(q.type, 'multiple_choice'), coalesce(q.content, '{"text": ""}'), coalesce(q.points, 1),
        coalesce(q.difficulty, 'intermediate'), coalesce(q.category, 'general'), coalesce(q.tags, '{}'), coalesce(q.position, 0), q.explanation, coalesce(q.solution, '{}'))
      returning * into q;
    else
      update public.examora_questions o set type = coalesce(q.type, o.type), content = coalesce(q.content, o.content), points = coalesce(q.points, o.points),
        difficulty = coalesce(q.difficulty, o.difficulty), category = coalesce(q.category, o.category), tags = coalesce(q.tags, o.tags),
        position = coalesce(q.position, o.position), explanation = case when v ? 'explanation' then q.explanation else o.explanation end,
        solution = coalesce(q.solution, o.solution)
      where id = q.id and workspace_id = p_workspace_id returning * into q;
      -- One that was only named, in its place, is missed by nobody: a colleague has deleted it meanwhile.
      continue when q.id is null and v - '{id,test_id,position}'::text[] = '{}';
      if q.id is null then raise exception 'You may not change the question “%”, or it no longer exists.', left(v -> 'content' ->> 'text', 80) using errcode = '42501'; end if;
    end if;
    if jsonb_typeof(v -> 'options') = 'array' then
      v_kept := array(select app.as_id(o ->> 'id') from jsonb_array_elements(v -> 'options') o where o ->> 'id' is not null);
      delete from public.examora_question_options where question_id = q.id and id <> all (v_kept);
      update public.examora_question_options o set label = coalesce(e ->> 'label', ''), is_correct = coalesce((e ->> 'is_correct')::boolean, false),
        position = n - 1, solution = e ->> 'solution'
      from jsonb_array_elements(v -> 'options') with ordinality l (e, n) where o.question_id = q.id and o.id = app.as_id(e ->> 'id');
      insert into public.examora_question_options (question_id, label, is_correct, position, solution)
      select q.id, coalesce(e ->> 'label', ''), coalesce((e ->> 'is_correct')::boolean, false), n - 1, e ->> 'solution'
      from jsonb_array_elements(v -> 'options') with ordinality l (e, n)
      -- Also one that a colleague has deleted, and its writer still has.
      where not exists (select from public.examora_question_options where question_id = q.id and id = app.as_id(e ->> 'id'));
    end if;
    return next q;
  end loop;
end $$;

select app.offer('public.examora_save_questions(uuid,jsonb)', 'authenticated');

create or replace function app.examora_score(p_invitation_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations;
  v_key jsonb;
  v_sum jsonb;
  v_former public.examora_results;
  v_result public.examora_results;
begin
  select * into i from public.examora_invitations where id = p_invitation_id and status = 'completed' for update;
  if i.id is null then return; end if;
  select key into v_key from public.examora_papers where id = i.paper_id;
  update public.examora_responses r set points = app.examora_points(v_key -> 'questions' -> question_id::text, answer),
    awaits_grade = app.examora_points(v_key -> 'questions' -> question_id::text, answer) is null
  where invitation_id = i.id and graded_at is null;
  select * into v_former from public.examora_results where invitation_id = i.id;
  if exists (select from public.examora_responses where invitation_id = i.id and awaits_grade) then
    if v_former.id is not null then
      delete from public.examora_results where id = v_former.id;
      update public.examora_invitations set score = null, passed = null where id = i.id;
      update public.examora_candidates set average_score = (select round(avg(score), 1) from public.examora_invitations where candidate_id = i.candidate_id) where id = i.candidate_id;
    end if;
    return;
  end if;
  v_sum := app.examora_sum(v_key, (select coalesce(jsonb_object_agg(question_id, points), '{}') from public.examora_responses where invitation_id = i.id));
  if v_former.id is not null and v_former.percentage is not distinct from (v_sum ->> 'percentage')::numeric and v_former.section_scores = v_sum -> 'section_scores'
    and v_former.passed is not distinct from (v_sum ->> 'passed')::boolean then return; end if;
  insert into public.examora_results as r (workspace_id, invitation_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, total_score, max_score, percentage, passed, section_scores, completed_at, anti_cheat_flags)
  values (i.workspace_id, i.id, i.assessment_id, i.candidate_id, i.candidate_name, i.candidate_email, i.assessment_title, (v_sum ->> 'total_score')::numeric, (v_sum ->> 'max_score')::numeric, (v_sum ->> 'percentage')::numeric, (v_sum ->> 'passed')::boolean,
    v_sum -> 'section_scores', i.completed_at,
    (select coalesce(jsonb_object_agg(kind, count), '{}') from (select kind, count(*) from public.examora_signals where invitation_id = i.id group by kind) s))
  -- What was said about the former score says nothing about this one.
  on conflict (invitation_id) do update set total_score = excluded.total_score, max_score = excluded.max_score, percentage = excluded.percentage,
    passed = excluded.passed, section_scores = excluded.section_scores, reviewed_by = null, reviewed_at = null, ai_summary = null
  returning * into v_result;
  update public.examora_invitations set score = v_result.percentage, passed = v_result.passed where id = i.id returning * into i;
  update public.examora_candidates set average_score = (select round(avg(score), 1) from public.examora_invitations where candidate_id = i.candidate_id) where id = i.candidate_id;
  -- A result that was taken back for an answer to be graded anew was told of before, and a team's rules have followed it.
  perform app.happened(i, case when exists (select from public.history where record_id = i.id and event = 'completed') then 'scored_again' else 'completed' end,
    array[app.first_here(i.workspace_id, i.created_by)],
    jsonb_build_object('percentage', v_result.percentage, 'passed', v_result.passed, 'assessment_id', i.assessment_id, 'score_band', floor(coalesce(v_result.percentage, 0) / 10) * 10,
      'notice', format('%s: %s', i.called, coalesce(trim_scale(v_result.percentage) || '%', 'finished'))));
  perform app.examora_tell('result.graded', i);
  perform app.wake_work('examora-figures', now() + interval '2 minutes', jsonb_build_object('assessment_id', i.assessment_id));
end $$;

create or replace function public.examora_score_on(p_assessment_id uuid, p_after uuid default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations;
  v_last uuid;
  v_changed public.examora_invitations[] := '{}';
begin
  perform set_config('app.is_quiet', 'on', true);
  for i in select * from public.examora_invitations where assessment_id = p_assessment_id and status = 'completed'
    and id > coalesce(p_after, '00000000-0000-0000-0000-000000000000') order by id limit 100
  loop
    perform app.examora_score(i.id);
    v_last := i.id;
    if i.score is distinct from (select score from public.examora_invitations where id = i.id) then v_changed := v_changed || i; end if;
  end loop;
  perform set_config('app.is_quiet', '', true);
  perform app.notify(v_changed, 'scored_again', array(select app.first_here((c).workspace_id, (c).created_by) from unnest(v_changed) c),
    '{"notice": "One result has changed", "notices": "%s results have changed"}');
  return v_last;
end $$;

select app.offer('public.examora_score_on(uuid,uuid)', 'service_role');

create or replace function public.examora_begin(p_token text, p_device text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_by_token(p_token);
  a public.examora_assessments;
  v_paper public.examora_papers;
begin
  select * into i from public.examora_invitations where id = i.id for update;
  if i.id is null then return null; end if;
  select * into a from public.examora_assessments where id = i.assessment_id;
  if i.status not in ('sent', 'opened') or app.examora_closed(i, a) is not null or a.scheduled_start > now() then return app.examora_visit(i); end if;
  if app.examora_gaps(a) <> '{}' then
    raise exception 'This test is being changed at this moment. Please try again in a while: your time has not begun.' using errcode = 'PT409';
  end if;
  v_paper := app.examora_paper(a);
  if app.examora_notes(a) ->> 'browserFingerprint' is distinct from 'true' then p_device := null; end if;
  i.paper_id := v_paper.id;
  i.started_at := clock_timestamp();
  update public.examora_invitations set status = 'started', started_at = i.started_at, paper_id = i.paper_id, ends_at = app.examora_end_of(i),
    device = p_device, seen_at = now(), opened_at = coalesce(opened_at, now()) where id = i.id returning * into i;
  -- Also whoever takes another test after the first: there will be something new to look at.
  update public.examora_candidates set status = 'in_progress' where id = i.candidate_id and status in ('invited', 'completed', 'reviewed');
  perform app.wake_work('examora-end', i.ends_at + interval '6 seconds');
  perform app.happened(i, 'started', '{}', jsonb_build_object('by', 'The candidate'));
  return app.examora_visit(i);
end $$;

select app.offer('public.examora_begin(text,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
