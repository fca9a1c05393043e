-- From questions to what a candidate gets, and to what it is scored by.

-- How a question is answered: 'choice', 'number', 'matrix', 'ranking', 'scale' or 'written'.
create or replace function app.examora_kind(p_type text, p_options bigint) returns text language sql immutable set search_path = '' as $$
  select case p_type when 'numeric' then 'number' when 'matrix' then 'matrix' when 'ranking' then 'ranking' when 'likert' then 'scale'
    when 'open_ended' then 'written' when 'code' then 'written' else case when p_options > 0 then 'choice' else 'written' end end
$$;

create or replace function app.as_number(p_text text) returns numeric language sql immutable set search_path = '' as $$
  select case when trim(p_text) ~ '^[+-]?\d{1,30}(\.\d{1,20})?$' then trim(p_text)::numeric end
$$;

-- What is right about a question.
create or replace function app.examora_key(q public.examora_questions) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('kind', kind, 'type', q.type, 'points', case when kind = 'scale' then 0 else q.points end) || case kind
    when 'choice' then jsonb_build_object('right', rights)
    when 'number' then jsonb_build_object('numbers', numbers)
    when 'matrix' then jsonb_build_object('rows', matrix)
    when 'ranking' then jsonb_build_object('order', ids)
    else '{}' end
  from (
    select app.examora_kind(q.type, count(o.id)) as kind, coalesce(jsonb_agg(o.id order by o.id::text) filter (where o.is_correct), '[]') as rights,
      coalesce(jsonb_agg(o.id order by o.position, o.id) filter (where o.id is not null), '[]') as ids,
      coalesce(jsonb_object_agg(o.id, o.solution) filter (where o.solution is not null), '{}') as matrix,
      coalesce(jsonb_agg(jsonb_build_object('value', app.as_number(o.label), 'off', coalesce(app.as_number(o.solution), 0)))
        filter (where o.is_correct and app.as_number(o.label) is not null), '[]') as numbers
    from (select 1) one left join public.examora_question_options o on o.question_id = q.id) k
$$;

-- What is missing before anybody can be asked, or null.
create or replace function app.examora_gap(q public.examora_questions) returns text language sql stable set search_path = '' as $$
  select case
    when trim(coalesce(q.content ->> 'text', '')) = '' then 'A question has no text yet.'
    when k ->> 'kind' = 'choice' and (options < 2 or k -> 'right' = '[]') or k -> 'numbers' = '[]'
      or k ->> 'kind' = 'matrix' and (options = 0 or (select count(*) from jsonb_object_keys(k -> 'rows')) < options)
      or q.type in ('multiple_choice', 'true_false') and options < 2
    then format('“%s” has no right answer yet.', left(q.content ->> 'text', 80))
    when k ->> 'kind' = 'ranking' and options < 2 then format('“%s” has nothing to put in order yet.', left(q.content ->> 'text', 80)) end
  from (select app.examora_key(q) as k, (select count(*) from public.examora_question_options where question_id = q.id) as options) s
$$;

create or replace function app.examora_gaps(p_assessment public.examora_assessments) returns text[] language sql stable set search_path = '' as $$
  with part as (select app.as_id(t ->> 'test_id') as id from jsonb_array_elements(p_assessment.tests) t)
  select case when not exists (select from part) then array['It has no test yet.'] else array(
    select 'None of its tests counts. Give one of them a weight.'
    where not exists (select from jsonb_array_elements(p_assessment.tests) t where coalesce(app.as_number(t ->> 'weight'), 1) > 0)
    union all
    select 'One of its tests was deleted.' where exists (select from part where id is null or id not in (select id from public.examora_tests where workspace_id = p_assessment.workspace_id))
    union all
    select format('The test “%s” has no questions yet.', title) from public.examora_tests t join part using (id)
    where not exists (select from public.examora_questions where test_id = t.id)
    union all
    (select gap from public.examora_questions q join part on part.id = q.test_id, lateral app.examora_gap(q) gap where gap is not null limit 20)) end
$$;

create or replace function public.examora_gaps(p_assessment_id uuid) returns text[] language sql stable set search_path = '' as $$
  select app.examora_gaps(a) from public.examora_assessments a where id = p_assessment_id
$$;
select app.offer('public.examora_gaps(uuid)', 'authenticated');

-- The paper of everybody who begins now. Whatever is changed afterwards makes another one.
create or replace function app.examora_paper(p_assessment public.examora_assessments) returns public.examora_papers
language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_papers;
  v_shown jsonb;
  v_key jsonb;
  v_ids uuid[];
  v_digest text;
begin
  with part as (
    select t.id, t.title || case when count(*) over (partition by t.title order by n) > 1 then format(' (%s)', n) else '' end as title,
      t.duration_minutes, t.settings, n, coalesce(app.as_number(p ->> 'weight'), 1) as weight
    from jsonb_array_elements(p_assessment.tests) with ordinality e (p, n) join public.examora_tests t
      on t.id = app.as_id(p ->> 'test_id') and t.workspace_id = p_assessment.workspace_id
  ), question as (
    select q.id, q.test_id, q.position, k.key || jsonb_build_object('section', q.test_id, 'text', q.content ->> 'text') as key,
      jsonb_build_object('id', q.id, 'type', q.type, 'kind', k.key ->> 'kind', 'points', k.key -> 'points', 'isMultiple', jsonb_array_length(k.key -> 'right') > 1,
        'content', (select coalesce(jsonb_object_agg(name, q.content -> name), '{}')
          from unnest('{text,image,alt,columns,low,high,language,starter_code,examples}'::text[]) name where q.content ? name),
        -- The stored order of a ranking is its solution. Untouched it counts as unanswered, so it never comes as it should be.
        'options', (select coalesce(jsonb_agg(jsonb_build_object('id', o.id, 'label', o.label) order by case when q.type <> 'ranking' then o.position when k.is_sorted then -o.position else 0 end, o.id), '[]')
          from public.examora_question_options o where o.question_id = q.id and q.type <> 'numeric')) as shown
    from public.examora_questions q
    cross join lateral (select key, key -> 'order' = (select jsonb_agg(option order by option::uuid) from jsonb_array_elements_text(key -> 'order') e (option)) as is_sorted
      from app.examora_key(q) key) k where q.test_id in (select id from part)
  )
  select jsonb_build_object(
      'minutes', coalesce(p_assessment.time_limit, (select sum(duration_minutes) from part)),
      'sections', (select jsonb_agg(jsonb_build_object('id', p.id, 'title', p.title, 'isShuffled', coalesce(p.settings -> 'randomize', 'false'),
        'questions', (select coalesce(jsonb_agg(q.shown order by q.position, q.id), '[]') from question q where q.test_id = p.id)) order by n) from part p)),
    jsonb_build_object('pass', p_assessment.passing_score, 'method', app.examora_setting(p_assessment.workspace_id, 'scoringMethod'),
      'sections', (select jsonb_agg(jsonb_build_object('id', id, 'title', title, 'weight', weight) order by n) from part),
      'questions', (select coalesce(jsonb_object_agg(id, key), '{}') from question)),
    array(select id from question order by id)
  into v_shown, v_key, v_ids;
  v_digest := md5(v_shown::text || v_key::text);
  select * into v from public.examora_papers where assessment_id = p_assessment.id and digest = v_digest order by created_at limit 1;
  if v.id is null then
    insert into public.examora_papers (workspace_id, assessment_id, shown, key, question_ids, digest)
    values (p_assessment.workspace_id, p_assessment.id, v_shown, v_key, v_ids, v_digest) returning * into v;
  end if;
  return v;
end $$;

-- Stores questions with their options, all or none: new ones, and those that are known by their ids. Options that stay keep theirs.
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

-- A test with its questions, new or changed. Those go that its writer has removed, and none that a colleague added meanwhile.
create or replace function public.examora_save_test(p_workspace_id uuid, p_test jsonb, p_questions jsonb, p_removed uuid[] default '{}')
returns public.examora_tests
language plpgsql set search_path = '' as $$
declare
  t public.examora_tests := jsonb_populate_record(null::public.examora_tests, p_test);
begin
  if t.id is null then
    insert into public.examora_tests (workspace_id, title, description, category, difficulty, duration_minutes, passing_score, settings, tags)
    values (p_workspace_id, t.title, t.description, coalesce(t.category, 'custom'), coalesce(t.difficulty, 'intermediate'), coalesce(t.duration_minutes, 30),
      coalesce(t.passing_score, 70), coalesce(t.settings, '{}'), coalesce(t.tags, '{}')) returning * into t;
  else
    update public.examora_tests o set title = t.title, description = t.description, category = t.category, difficulty = t.difficulty,
      duration_minutes = t.duration_minutes, passing_score = t.passing_score, settings = t.settings, tags = t.tags
    where id = t.id and workspace_id = p_workspace_id returning * into t;
    if t.id is null then raise exception 'You may not change this test, or it no longer exists.' using errcode = '42501'; end if;
  end if;
  perform public.examora_save_questions(p_workspace_id, (
    select coalesce(jsonb_agg(q || jsonb_build_object('test_id', t.id, 'position', n - 1) order by n), '[]') from jsonb_array_elements(p_questions) with ordinality e (q, n)));
  delete from public.examora_questions where test_id = t.id and id = any (p_removed);
  select * into t from public.examora_tests where id = t.id;
  return t;
end $$;
select app.offer('public.examora_save_test(uuid,jsonb,jsonb,uuid[])', 'authenticated');

create or replace function app.examora_count_questions() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.examora_tests t set question_count = (select count(*) from public.examora_questions where test_id = t.id)
  where id in (select test_id from changed);
  return null;
end $$;

create or replace function app.examora_guard_assessment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.examora_invitations where assessment_id = old.id and started_at is not null) then
    raise exception 'People have taken this assessment, and their results hang on it. Archive it instead.' using errcode = 'PT422';
  end if;
  if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  return old;
end $$;

create or replace function app.examora_follow_assessment() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then perform app.happened(new, 'created');
  else
    perform app.happened(new, case when new.status = 'active' and old.status = 'draft' then 'published' else 'changed' end, '{}',
      app.changes(old, new, 'title', 'status', 'passing_score', 'time_limit'));
    if (new.tests, new.practice_code) is distinct from (old.tests, old.practice_code) then perform app.examora_guard_practice(new); end if;
    if new.title <> old.title then
      update public.examora_invitations set assessment_title = new.title where assessment_id = new.id;
      update public.examora_results set assessment_title = new.title where assessment_id = new.id;
    end if;
  end if;
  return null;
end $$;

-- Whoever practises sees the questions, and learns from the score what is right. So no test is open to practise with that also
-- stands in an assessment to which people were invited.
create or replace function app.examora_guard_practice(p_assessment public.examora_assessments) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if exists (
    select from jsonb_array_elements(p_assessment.tests) t
    join public.examora_assessments a on a.workspace_id = p_assessment.workspace_id and a.tests @> jsonb_build_array(jsonb_build_object('test_id', t -> 'test_id'))
    group by t having bool_or(a.practice_code is not null)
      and bool_or(exists (select from public.examora_invitations i where i.assessment_id = a.id and i.status <> 'revoked'))) then
    raise exception 'People were invited to a test that others could practise with, so they would know its questions. Take a copy of the test for one of the two.' using errcode = 'PT422';
  end if;
end $$;

-- Gives an assessment a practice link, or takes it back.
create or replace function public.examora_practise(p_assessment_id uuid, p_is_open boolean) returns text language plpgsql set search_path = '' as $$
declare v public.examora_assessments;
begin
  select * into v from public.examora_assessments where id = p_assessment_id for update;
  if v.id is null then raise exception 'This assessment is not open to you.' using errcode = '42501'; end if;
  if p_is_open and app.examora_gaps(v) <> '{}' then
    raise exception '%', (app.examora_gaps(v))[1] using errcode = 'PT422';
  end if;
  update public.examora_assessments set practice_code = case when p_is_open then left(replace(gen_random_uuid()::text, '-', ''), 24) end
  where id = v.id returning * into v;
  return v.practice_code;
end $$;
select app.offer('public.examora_practise(uuid,boolean)', 'authenticated');
