-- What a chosen answer has replaced stays beside it.
alter table public.examora_late_answers drop constraint examora_late_answers_reason_check,
  add constraint examora_late_answers_reason_check check (reason in ('late', 'overtaken', 'replaced'));

-- Whoever deletes a note deletes nobody's answer to it.
alter table public.examora_candidate_notes drop constraint examora_candidate_notes_parent_note_id_fkey,
  add constraint examora_candidate_notes_parent_note_id_fkey foreign key (parent_note_id) references public.examora_candidate_notes (id) on delete set null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  update public.examora_late_answers set taken_by = auth.uid(), taken_at = now() where id = l.id;
  if not app.examora_is_blank(v_former) then
    insert into public.examora_late_answers (workspace_id, invitation_id, question_id, reason, answer)
    values (l.workspace_id, l.invitation_id, l.question_id, 'replaced', v_former)
    on conflict (invitation_id, question_id, reason) do update set answer = excluded.answer, created_at = now(), taken_by = null, taken_at = null;
  end if;
  insert into public.examora_responses (workspace_id, invitation_id, question_id, answer, writer) values (l.workspace_id, l.invitation_id, l.question_id, l.answer, 'late')
  on conflict (invitation_id, question_id) do update set answer = excluded.answer, writer = 'late', points = null, graded_by = null, graded_at = null, updated_at = now();
  perform app.happened(i, 'late_answer_counted') from public.examora_invitations i where id = l.invitation_id;
  perform app.examora_score(l.invitation_id);
end $$;

select app.offer('public.examora_take_late(uuid)', 'authenticated');

create or replace function public.examora_hand_over(p_id uuid, p_mail jsonb, p_written jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare
  m public.examora_messages;
  i public.examora_invitations;
  a public.examora_assessments;
  v_email text;
  v_letter uuid;
  v_hint text;
  v_detail text;
begin
  select * into m from public.examora_messages where id = p_id and status = 'scheduled' for update;
  if m.id is null then return; end if;
  -- While a letter waited for its turn, its test may have been taken, have closed or been deleted.
  select * into i from public.examora_invitations where id = m.invitation_id;
  select * into a from public.examora_assessments where id = i.assessment_id;
  if m.kind = 'reminder' and i.status not in ('sent', 'opened') then
    delete from public.examora_messages where id = m.id;
    return;
  elsif m.body like '%{{assessment_link}}%' and (i.id is null or app.examora_closed(i, a) is not null) then
    update public.examora_messages set status = 'failed', problem = 'Its link would lead to no open test. Invite them anew.' where id = m.id;
    return;
  end if;
  select email into v_email from public.examora_candidates where id = m.candidate_id;
  if app.is_suppressed(m.workspace_id, v_email) then
    update public.examora_messages set status = 'failed', problem = 'This address can’t be written to: its mail came back, or its owner asked for no more.' where id = m.id;
    return;
  end if;
  begin
    perform public.count_letter(v_email, null, m.workspace_id, 'candidate ' || m.candidate_id);
  exception when sqlstate 'PT429' then
    get stacked diagnostics v_hint = pg_exception_hint, v_detail = message_text;
    update public.examora_messages set problem = v_detail, due_at = case v_hint when 'tomorrow'
      then date_trunc('day', now()) + interval '1 day' + random() * interval '10 minutes' else now() + interval '1 hour' end where id = m.id;
    return;
  end;
  v_letter := app.send_letter('examora', m.workspace_id, v_email, p_mail);
  update public.examora_messages set status = 'handed_over', letter_id = v_letter, written = p_written, problem = null where id = m.id;
end $$;

select app.offer('public.examora_hand_over(uuid,jsonb,jsonb)', 'service_role');

create or replace function public.examora_take(p_token text, p_answers jsonb, p_signals jsonb, p_is_final boolean, p_device text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_by_token(p_token);
  v_ids uuid[];
  v_is_over boolean;
  v record;
  v_stored public.examora_responses;
  v_overtaken uuid[] := '{}';
  v_late int := 0;
begin
  select * into i from public.examora_invitations where id = i.id for update;
  if i.id is null then return null; end if;
  if i.started_at is null or i.status = 'revoked' then return app.examora_visit(i); end if;
  select question_ids into v_ids from public.examora_papers where id = i.paper_id;
  v_is_over := app.examora_is_over(i);
  for v in
    select distinct on (question_id) * from (
      select app.as_id(e ->> 'question') as question_id, coalesce(nullif(e -> 'answer', 'null'), '""') as answer, coalesce((e ->> 'isFlagged')::boolean, false) as is_flagged,
        e ->> 'writer' as writer, (e ->> 'step')::int as step, e ->> 'afterWriter' as after_writer, (e ->> 'afterStep')::int as after_step
      from jsonb_array_elements(p_answers) e) a
    where question_id = any (v_ids) order by question_id, step desc
  loop
    if not v_is_over then
      insert into public.examora_responses as r (workspace_id, invitation_id, question_id, answer, is_flagged, writer, step)
      values (i.workspace_id, i.id, v.question_id, v.answer, v.is_flagged, v.writer, v.step)
      on conflict (invitation_id, question_id) do update
        set answer = excluded.answer, is_flagged = excluded.is_flagged, writer = excluded.writer, step = excluded.step, updated_at = now()
        where r.writer = excluded.writer and r.step < excluded.step or (r.writer, r.step) = (v.after_writer, v.after_step);
      continue when found;
    end if;
    select * into v_stored from public.examora_responses where invitation_id = i.id and question_id = v.question_id;
    -- It had arrived already, and only the reply was lost.
    continue when v_stored.writer = v.writer and v_stored.step >= v.step or v_stored.answer = v.answer;
    insert into public.examora_late_answers (workspace_id, invitation_id, question_id, reason, answer)
    values (i.workspace_id, i.id, v.question_id, case when v_is_over then 'late' else 'overtaken' end, v.answer)
    on conflict (invitation_id, question_id, reason) do update set answer = excluded.answer, created_at = now(), taken_by = null, taken_at = null;
    if v_is_over then v_late := v_late + 1; else v_overtaken := v_overtaken || v.question_id; end if;
  end loop;

  if not v_is_over then
    insert into public.examora_signals (workspace_id, invitation_id, kind, at, seconds, detail)
    select i.workspace_id, i.id, s ->> 'kind', greatest(i.started_at, now() - least(greatest((s ->> 'ago')::int, 0), 86400) * interval '1 second'),
      (s ->> 'seconds')::int, left(s ->> 'detail', 300)
    from jsonb_array_elements(p_signals) s
    where (select count(*) from public.examora_signals where invitation_id = i.id) < 300 limit 50;
    -- Another window that only asks how much time is left is no change of device, and where devices aren't noted there is none.
    if i.device is null or p_answers = '[]' and p_signals = '[]' and not p_is_final then p_device := i.device; end if;
    if i.device is distinct from p_device and (select count(*) from public.examora_signals where invitation_id = i.id) < 400 then
      insert into public.examora_signals (workspace_id, invitation_id, kind, detail)
      values (i.workspace_id, i.id, 'device_switch', left(format('%s, before that %s', p_device, i.device), 300));
    end if;
    update public.examora_invitations set seen_at = now(), device = p_device where id = i.id;
    if p_is_final then perform app.examora_finish(i.id, 'candidate'); end if;
  elsif i.status = 'started' then
    perform app.examora_finish(i.id, 'time');
  end if;
  select * into i from public.examora_invitations where id = i.id;
  return jsonb_build_object('state', case i.status when 'started' then 'running' else 'done' end, 'ends_at', i.ends_at, 'now', clock_timestamp(),
    'late', v_late, 'newer', (
      select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id and question_id = any (v_overtaken)));
end $$;

select app.offer('public.examora_take(text,jsonb,jsonb,boolean,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
