-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_score_again(p_assessment_id uuid) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_count int;
begin
  select * into a from public.examora_assessments where id = p_assessment_id;
  perform app.require_exam(a.workspace_id);
  -- Whoever was hired may look after the questions by now, and their own score is still another's business.
  if exists (select from public.examora_invitations where assessment_id = a.id and id = any (app.my_own_quizzes())) then
    raise exception 'You have taken this test yourself. A colleague has to score it again.' using errcode = '42501';
  end if;
  update public.examora_papers p set key = jsonb_set(key, '{questions}', (
    select jsonb_object_agg(e.id, app.examora_mended(old, s.question, q))
    from jsonb_each(key -> 'questions') e (id, old)
    left join jsonb_path_query(shown, '$.sections[*].questions[*]') s (question) on s.question ->> 'id' = e.id
    left join public.examora_questions q on q.id = app.as_id(e.id)))
  where assessment_id = a.id and key -> 'questions' <> '{}';
  update public.examora_papers set digest = md5(shown::text || key::text) where assessment_id = a.id;
  select count(*) into v_count from public.examora_invitations where assessment_id = a.id and status = 'completed';
  perform public.schedule_work('examora-score', jsonb_build_object('assessment_id', a.id));
  perform app.happened(a, 'scored_again', '{}', jsonb_build_object('results', v_count));
  return v_count;
end $$;

select app.offer('public.examora_score_again(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
