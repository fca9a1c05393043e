-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function examora_decide_request(uuid,text,text,numeric,integer,boolean);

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

create or replace function public.examora_review(p_result_id uuid, p_is_reviewed boolean default true) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r public.examora_results;
  i public.examora_invitations;
begin
  select * into r from public.examora_results where id = p_result_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id);
  update public.examora_results set reviewed_by = case when p_is_reviewed then auth.uid() end, reviewed_at = case when p_is_reviewed then now() end where id = r.id;
  if not p_is_reviewed then
    update public.examora_candidates set status = 'completed' where id = r.candidate_id and status = 'reviewed'
      and not exists (select from public.examora_results where candidate_id = r.candidate_id and reviewed_by is not null);
    return;
  end if;
  select * into i from public.examora_invitations where id = r.invitation_id;
  update public.examora_candidates set status = 'reviewed' where id = i.candidate_id and status = 'completed';
  perform app.examora_tell('result.reviewed', i);
  perform app.happened(i, 'reviewed', '{}', jsonb_build_object('percentage', r.percentage, 'passed', r.passed, 'assessment_id', i.assessment_id));
end $$;

select app.offer('public.examora_review(uuid,boolean)', 'authenticated');

create or replace function public.examora_decide_request(
  p_id uuid, p_status text, p_notes text, p_factor numeric default 1, p_extra_minutes int default 0, p_is_unlimited boolean default false,
  p_was text default 'pending'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  r public.examora_requests;
  i public.examora_invitations;
begin
  select * into r from public.examora_requests where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id, 'admin');
  select * into i from public.examora_invitations where id = r.invitation_id for update;
  if p_status not in ('approved', 'denied') or r.status <> p_was then
    raise exception 'Somebody has decided on this already.' using errcode = 'PT409';
  elsif r.status <> 'pending' and i.status not in ('sent', 'opened') then
    raise exception 'Their test has begun. Under “Invitations” you can still give them more time.' using errcode = 'PT409';
  end if;
  update public.examora_requests set status = p_status, notes = nullif(trim(p_notes), ''), factor = p_factor, extra_minutes = p_extra_minutes,
    is_unlimited = p_is_unlimited, reviewed_by = auth.uid(), reviewed_at = now() where id = p_id;
  if p_status = 'approved' and i.status = 'started' and not app.examora_is_over(i) then
    -- One that was opened anew may end later than its minutes say. No end at all is the latest.
    update public.examora_invitations set ends_at = nullif(greatest(ends_at, coalesce(app.examora_end_of(i), 'infinity')), 'infinity') where id = i.id;
  end if;
end $$;

select app.offer('public.examora_decide_request(uuid,text,text,numeric,integer,boolean,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
