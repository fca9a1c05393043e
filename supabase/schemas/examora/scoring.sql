-- How answers become points, and points a result. A program judges what has one right answer; the rest waits for a person, and
-- there is no result before.

-- A question that was only marked to look at again, or whose answer was taken back.
create or replace function app.examora_is_blank(p_answer jsonb) returns boolean language sql immutable set search_path = '' as $$
  select p_answer is null or p_answer in ('null', '""', '[]', '{}') or coalesce(p_answer ->> 'text' !~ '\S', false) or jsonb_typeof(p_answer) = 'string' and trim(p_answer #>> '{}') = ''
$$;

-- The points of an answer. Null: a person has to say.
create or replace function app.examora_points(p_key jsonb, p_answer jsonb) returns numeric language sql immutable set search_path = '' as $$
  select case
    when app.examora_is_blank(p_answer) then 0
    else case p_key ->> 'kind'
      when 'scale' then 0
      when 'written' then null
      -- All that is right and nothing else, or whoever ticks everything would be right.
      when 'choice' then case when p_answer @> (p_key -> 'right') and (p_key -> 'right') @> p_answer
        or p_key ->> 'isAnyRight' = 'true' and exists (select from jsonb_array_elements(p_key -> 'right') r where p_answer = jsonb_build_array(r)) then points else 0 end
      -- What can't be read as a number may be one all the same.
      when 'number' then case when p_answer ->> 'number' is null then null when exists (
        select from jsonb_array_elements(p_key -> 'numbers') n where abs((p_answer ->> 'number')::numeric - (n ->> 'value')::numeric) <= (n ->> 'off')::numeric)
        then points else 0 end
      -- Each row that is right counts, and each entry that stands in its place.
      when 'matrix' then (select points * count(*) filter (where p_answer ->> key = value) / greatest(count(*), 1) from jsonb_each_text(p_key -> 'rows'))
      when 'ranking' then (select points * count(*) filter (where p_answer -> (n::int - 1) = id) / greatest(count(*), 1)
        from jsonb_array_elements(p_key -> 'order') with ordinality o (id, n))
    end end
  from (select (p_key ->> 'points')::numeric as points) k
$$;

-- From the points of each question to the whole. Each test counts by its weight; one without right answers counts for nothing.
create or replace function app.examora_sum(p_key jsonb, p_points jsonb) returns jsonb language sql immutable set search_path = '' as $$
  with section as (
    select s ->> 'title' as title, n, sum((q ->> 'points')::numeric) as most, sum(coalesce((p_points ->> id)::numeric, 0)) as got,
      case p_key ->> 'method' when 'points' then sum((q ->> 'points')::numeric) else greatest((s ->> 'weight')::numeric, 0) end as weight
    from jsonb_array_elements(p_key -> 'sections') with ordinality e (s, n) join jsonb_each(p_key -> 'questions') j (id, q) on q ->> 'section' = s ->> 'id'
    group by s, n having sum((q ->> 'points')::numeric) > 0
  ), whole as (
    select sum(most) as most, round(100 * sum(weight * got / most) / nullif(sum(weight), 0), 2) as percentage from section
  )
  select jsonb_build_object('max_score', coalesce(most, 0), 'percentage', percentage, 'total_score', round(coalesce(percentage * most / 100, 0), 2),
    'passed', percentage >= (p_key ->> 'pass')::numeric,
    'section_scores', (select coalesce(jsonb_object_agg(title, round(100 * got / most, 1)), '{}') from section)) from whole
$$;

-- Scores a finished test with the answers and points that are there now. Nothing is written while an answer waits for a person.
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

-- What was right about a question as people had it, with a key that was mended since. Where they were asked something else, or
-- couldn't choose what is right now, it stays as it was. Options are found by their words, since two may have changed places.
create or replace function app.examora_mended(p_key jsonb, p_shown jsonb, q public.examora_questions) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  v constant jsonb := app.examora_key(q) - '{points,type}'::text[];
  v_kind constant text := v ->> 'kind';
  v_places jsonb;
  v_mended jsonb;
begin
  if q.id is null or v_kind is distinct from p_key ->> 'kind' or app.examora_gap(q) is not null
    or exists (select from unnest('{text,image,columns}'::text[]) name where q.content -> name is distinct from p_shown -> 'content' -> name) then return p_key;
  elsif v_kind not in ('choice', 'ranking', 'matrix') then return p_key || v; end if;
  select jsonb_object_agg(o.id, (select s -> 'id' from jsonb_array_elements(p_shown -> 'options') s
    where s ->> 'label' = o.label or s ->> 'id' = o.id::text order by s ->> 'label' = o.label desc limit 1))
  into v_places from public.examora_question_options o where o.question_id = q.id;
  v_mended := case v_kind
    -- Whoever could choose one alone is right with each that is right by now.
    when 'choice' then jsonb_build_object('right', (select jsonb_agg(distinct v_places -> id) from jsonb_array_elements_text(v -> 'right') id),
      'isAnyRight', p_shown ->> 'isMultiple' = 'false')
    when 'ranking' then jsonb_build_object('order', (select jsonb_agg(v_places -> id order by n) from jsonb_array_elements_text(v -> 'order') with ordinality e (id, n)))
    else jsonb_build_object('rows', (select jsonb_object_agg(coalesce(v_places ->> id, ''), place) from jsonb_each_text(v -> 'rows') e (id, place))) end;
  if v_mended -> 'right' @> 'null' or v_kind <> 'choice' and (select array_agg(s ->> 'id' order by s ->> 'id') from jsonb_array_elements(p_shown -> 'options') s)
    is distinct from (select array_agg(id order by id) from (
      select jsonb_array_elements_text(v_mended -> 'order') as id union all select jsonb_object_keys(v_mended -> 'rows')) e) then return p_key; end if;
  return p_key || v_mended;
end $$;

-- Mends the keys of those who have taken the test already, from how its questions are answered rightly now, and scores them anew.
-- Questions, points and weights stay as people had them.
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

-- The next part of them, after an id. Gives the last one, or null at the end. Whoever invited hears of all that changed at once.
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

-- Says that a person has looked at a result.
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

create or replace function public.examora_review_many(p_result_ids uuid[]) returns table (id uuid)
language plpgsql set search_path = '' as $$
begin
  foreach id in array p_result_ids loop
    perform public.examora_review(id);
    return next;
  end loop;
end $$;
select app.offer('public.examora_review_many(uuid[])', 'authenticated');

create or replace function public.examora_keep_summary(p_result_id uuid, p_summary text) returns void
language plpgsql security definer set search_path = '' as $$
declare r public.examora_results;
begin
  select * into r from public.examora_results where id = p_result_id and invitation_id <> all (app.my_own_quizzes());
  perform app.require_exam(r.workspace_id);
  update public.examora_results set ai_summary = nullif(p_summary, '') where id = r.id;
end $$;
select app.offer('public.examora_keep_summary(uuid,text)', 'authenticated');
