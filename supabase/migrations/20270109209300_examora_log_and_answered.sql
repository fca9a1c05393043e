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
set check_function_bodies = on;
-- End of the functions.

-- Chosen and written answers weren't counted as given.
select app.wake_work('examora-figures', now(), jsonb_build_object('assessment_id', assessment_id))
from (select distinct assessment_id from public.examora_question_figures) f;
