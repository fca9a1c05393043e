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
set check_function_bodies = on;
-- End of the functions.
