-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_ask_to_hire(p_candidate_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  c public.examora_candidates;
  h public.examora_hires;
begin
  select * into c from public.examora_candidates where id = p_candidate_id and id <> all (app.my_own_candidates());
  perform app.require_exam(c.workspace_id);
  insert into public.examora_hires (workspace_id, candidate_id, name, email) values (c.workspace_id, c.id, c.name, c.email)
  on conflict (candidate_id) do update set name = excluded.name, email = excluded.email, asked_by = excluded.asked_by, created_at = now()
    where examora_hires.created_at < now() - interval '1 day' returning * into h;
  if h.id is null then return; end if;
  perform app.happened(h, 'asked', array(
    select user_id from public.workspace_members where workspace_id = c.workspace_id and role in ('owner', 'admin')
    union select user_id from public.crewden_roles where workspace_id = c.workspace_id and sees_pay),
    jsonb_build_object('notice', format('%s is to be hired. Please add them.', c.name), 'message', c.email));
end $$;

select app.offer('public.examora_ask_to_hire(uuid)', 'authenticated');

create or replace function public.examora_care() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_invitations[];
  i public.examora_invitations;
begin
  for v in
    with ended as (
      update public.examora_invitations set status = 'expired' where id in (
        select id from public.examora_invitations where status in ('sent', 'opened') and expires_at <= now() order by expires_at limit 2000) returning *)
    select array_agg(ended::public.examora_invitations) from ended group by workspace_id
  loop perform app.happened(v, 'expired'); end loop;
  update public.examora_requests r set status = 'expired' from public.examora_invitations n
  where n.id = r.invitation_id and r.status = 'pending' and n.status in ('completed', 'expired', 'revoked');

  -- Once, so many days before the end, and never right after the invitation itself, nor before it, nor to a door that is closed.
  for i in
    select n.* from public.examora_invitations n join public.examora_assessments a on a.id = n.assessment_id
    where n.status in ('sent', 'opened') and a.status = 'active' and n.reminded_at is null
      and least(n.expires_at, a.scheduled_end) between now() and now() + interval '31 days'
      and greatest(n.created_at, n.sent_at) < now() - interval '1 day'
      and not exists (select from public.examora_messages where invitation_id = n.id and status = 'scheduled')
      and app.examora_setting(n.workspace_id, 'sendReminders') = 'true'
      and least(n.expires_at, a.scheduled_end) <= now() + coalesce(app.days(app.examora_setting(n.workspace_id, 'reminderDays')), interval '3 days')
    limit 1000 for update of n skip locked
  loop
    update public.examora_invitations set reminded_at = now() where id = i.id;
    insert into public.examora_messages (workspace_id, candidate_id, invitation_id, kind, subject, body, created_by)
    select i.workspace_id, i.candidate_id, i.id, 'reminder', left(l ->> 'subject', 500), left(l ->> 'body', 20000), i.created_by
    from app.examora_letter(i.workspace_id, 'reminder') l where exists (select from public.examora_messages where invitation_id = i.id);
    perform app.happened(i, 'expiring', '{}', jsonb_build_object('assessment_id', i.assessment_id));
  end loop;
  perform app.wake_work('examora-letters', (select min(due_at) from public.examora_messages where status = 'scheduled'));

  -- A test without a limit ends once nobody has touched it for a month.
  perform app.examora_finish(id, 'time') from public.examora_invitations
  where status = 'started' and ends_at is null and seen_at < now() - interval '30 days';
  delete from public.examora_candidates where id in (
    select c.id from public.examora_settings s join public.examora_candidates c on c.workspace_id = s.workspace_id
    where s.settings ->> 'autoDeleteExpired' = 'true' and c.status <> 'hired'
      and not exists (select from public.examora_invitations where candidate_id = c.id and status = 'started')
      and greatest(c.updated_at, (select max(coalesce(completed_at, expires_at, created_at)) from public.examora_invitations where candidate_id = c.id))
        < now() - coalesce(app.days(app.examora_setting(s.workspace_id, 'retentionDays')), interval '365 days') limit 200);
  perform app.wake_work('examora-end', (select min(ends_at) + interval '6 seconds' from public.examora_invitations where status = 'started'));
end $$;

select app.offer('public.examora_care()', 'service_role');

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
      if q.id is null then raise exception 'You may not change the question “%”, or it no longer exists.', left(coalesce(v -> 'content' ->> 'text', v ->> 'called', '?'), 80) using errcode = '42501'; end if;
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
set check_function_bodies = on;
-- End of the functions.
