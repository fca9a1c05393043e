-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function examora_invite(uuid,uuid[],timestamp with time zone,text,text);

drop function examora_save_test(uuid,jsonb,jsonb);

create or replace function public.examora_invite(
  p_assessment_id uuid, p_candidate_ids uuid[], p_expires_at timestamptz default null, p_subject text default null, p_body text default null,
  p_again boolean default false
) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_gaps text[];
  v public.examora_invitations[];
begin
  select * into a from public.examora_assessments where id = p_assessment_id for update;
  perform app.require_exam(a.workspace_id);
  v_gaps := app.examora_gaps(a);
  if a.status in ('closed', 'archived') then raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif v_gaps <> '{}' then raise exception 'Nobody can be invited yet. %', v_gaps[1] using errcode = 'PT422';
  elsif p_expires_at <= now() then raise exception 'The invitation would end before it arrives.' using errcode = 'PT422';
  elsif cardinality(p_candidate_ids) > 1000 then raise exception 'Invite no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  update public.examora_assessments set status = 'active' where id = a.id and status = 'draft';
  with added as (
    insert into public.examora_invitations (workspace_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, expires_at, created_by)
    select a.workspace_id, a.id, c.id, c.name, c.email, a.title, p_expires_at, auth.uid() from public.examora_candidates c
    where c.id = any (p_candidate_ids) and c.workspace_id = a.workspace_id and c.id <> all (app.my_own_candidates())
      and (p_again or not exists (select from public.examora_invitations i where i.assessment_id = a.id and i.candidate_id = c.id and i.status = 'completed'))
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

create or replace function public.examora_count_figures(p_assessment_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.examora_question_figures where assessment_id = p_assessment_id;
  insert into public.examora_question_figures (question_id, assessment_id, workspace_id, text, type, asked, answered, share, discrimination)
  with done as materialized (
    select i.id, i.paper_id, i.score from public.examora_invitations i where assessment_id = p_assessment_id and status = 'completed'
  ), question as materialized (
    select p.id as paper_id, p.workspace_id, p.created_at, app.as_id(q.key) as id, q.value ->> 'text' as text, q.value ->> 'type' as type, (q.value ->> 'points')::numeric as most,
      (select count(*) from done where paper_id = p.id) as asked
    from public.examora_papers p, jsonb_each(p.key -> 'questions') q where p.assessment_id = p_assessment_id
  ), answer as (
    select r.question_id, count(*) filter (where not app.examora_is_blank(r.answer)) as answered, sum(r.points) as points, bool_and(r.points is not null) as is_judged, corr(r.points::float8, d.score::float8) as discrimination
    from done d join public.examora_responses r on r.invitation_id = d.id group by 1
  )
  select q.id, p_assessment_id, min(q.workspace_id::text)::uuid, (array_agg(q.text order by q.created_at desc))[1], min(q.type), sum(q.asked), coalesce(max(a.answered), 0),
    -- Whoever left it out has no points for it.
    case when max(q.most) > 0 and bool_and(coalesce(a.is_judged, true)) then round(max(a.points) / nullif(sum(q.asked), 0) / max(q.most), 4) end,
    case when max(a.answered) >= 10 then round(max(a.discrimination)::numeric, 3) end
  from question q left join answer a on a.question_id = q.id group by q.id having sum(q.asked) > 0;
end $$;

select app.offer('public.examora_count_figures(uuid)', 'service_role');

create or replace function public.examora_running(p_workspace_id uuid) returns table (
  id uuid, candidate text, assessment text, started_at timestamptz, ends_at timestamptz, seen_at timestamptz, device text, answered bigint, questions int, signals bigint
) language sql stable set search_path = '' as $$
  select i.id, c.name, a.title, i.started_at, i.ends_at, i.seen_at, i.device,
    (select count(*) from public.examora_responses where invitation_id = i.id and not app.examora_is_blank(answer)), cardinality(p.question_ids),
    (select count(*) from public.examora_signals where invitation_id = i.id)
  from (select * from (select id, candidate_id, assessment_id, paper_id, started_at, ends_at, seen_at, device from public.examora_invitations
    where workspace_id = p_workspace_id and status = 'started') s order by started_at desc limit 500) i
  join public.examora_candidates c on c.id = i.candidate_id join public.examora_assessments a on a.id = i.assessment_id join public.examora_papers p on p.id = i.paper_id
  order by i.started_at desc
$$;

select app.offer('public.examora_running(uuid)', 'authenticated');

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
          from unnest('{text,image,columns,low,high,language,starter_code,examples}'::text[]) name where q.content ? name),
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

create or replace function app.examora_is_blank(p_answer jsonb) returns boolean language sql immutable set search_path = '' as $$
  select p_answer is null or p_answer in ('null', '""', '[]', '{}') or p_answer ->> 'text' = '' or jsonb_typeof(p_answer) = 'string' and trim(p_answer #>> '{}') = ''
$$;

create or replace function app.examora_points(p_key jsonb, p_answer jsonb) returns numeric language sql immutable set search_path = '' as $$
  select case
    when app.examora_is_blank(p_answer) then 0
    else case p_key ->> 'kind'
      when 'scale' then 0
      when 'written' then null
      -- All that is right and nothing else, or whoever ticks everything would be right.
      when 'choice' then case when p_answer @> (p_key -> 'right') and (p_key -> 'right') @> p_answer then points else 0 end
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
  perform app.happened(i, case when exists (select from public.history where record_id = i.id and event = 'completed') then 'scored_again' else 'completed' end, array[i.created_by],
    jsonb_build_object('percentage', v_result.percentage, 'passed', v_result.passed, 'assessment_id', i.assessment_id, 'score_band', floor(coalesce(v_result.percentage, 0) / 10) * 10,
      'notice', format('%s: %s', i.called, coalesce(v_result.percentage || ' %', 'finished'))));
  perform app.examora_tell('result.graded', i);
  perform app.wake_work('examora-figures', now() + interval '2 minutes', jsonb_build_object('assessment_id', i.assessment_id));
end $$;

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
    when 'choice' then jsonb_build_object('right', (select jsonb_agg(distinct v_places -> id) from jsonb_array_elements_text(v -> 'right') id))
    when 'ranking' then jsonb_build_object('order', (select jsonb_agg(v_places -> id order by n) from jsonb_array_elements_text(v -> 'order') with ordinality e (id, n)))
    else jsonb_build_object('rows', (select jsonb_object_agg(coalesce(v_places ->> id, ''), place) from jsonb_each_text(v -> 'rows') e (id, place))) end;
  if v_mended -> 'right' @> 'null' or v_kind <> 'choice' and (select array_agg(s ->> 'id' order by s ->> 'id') from jsonb_array_elements(p_shown -> 'options') s)
    is distinct from (select array_agg(id order by id) from (
      select jsonb_array_elements_text(v_mended -> 'order') as id union all select jsonb_object_keys(v_mended -> 'rows')) e) then return p_key; end if;
  return p_key || v_mended;
end $$;

create or replace function public.examora_score_again(p_assessment_id uuid) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_count int;
begin
  select * into a from public.examora_assessments where id = p_assessment_id;
  perform app.require_exam(a.workspace_id);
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

create or replace function app.examora_notes(a public.examora_assessments) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(name, coalesce(a.anti_cheat_settings -> name, to_jsonb(app.examora_setting(a.workspace_id, name) = 'true'))), '{}')
  from unnest('{tabDetection,copyPasteBlock,rightClickBlock,fullscreenEnforce,browserFingerprint}'::text[]) name
  where (select bool_or(coalesce(settings ->> 'anti_cheat', 'true') = 'true') from public.examora_tests
    where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))
$$;

create or replace function app.examora_visit(i public.examora_invitations) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_closed text;
  v_shows boolean;
  v jsonb;
begin
  select * into a from public.examora_assessments where id = i.assessment_id;
  v_closed := app.examora_closed(i, a);
  if v_closed is not null then return jsonb_build_object('state', 'closed', 'reason', v_closed); end if;
  -- A result is for the candidate where each of the tests allows it.
  select bool_and(coalesce(settings ->> 'show_results', 'false') = 'true') into v_shows
  from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p);
  v := jsonb_build_object(
    'id', i.id, 'workspace_id', i.workspace_id, 'title', a.title, 'description', a.description,
    'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(i.workspace_id, 'companyName'), ''),
      (select name from public.workspaces where id = i.workspace_id)),
    'color', coalesce(a.branding ->> 'color', app.examora_setting(i.workspace_id, 'accentColor')),
    'name', (select name from public.examora_candidates where id = i.candidate_id), 'now', clock_timestamp(),
    'notes', app.examora_notes(a),
    'request', (select jsonb_build_object('status', status, 'accommodations', accommodations, 'note', notes)
      from public.examora_requests where invitation_id = i.id order by requested_at desc limit 1),
    'granted', (select coalesce(jsonb_agg(distinct name), '[]') from public.examora_requests r, unnest(accommodations) name where invitation_id = i.id and status = 'approved'));
  if i.status in ('sent', 'opened') then
    return v || jsonb_build_object('state', case when a.scheduled_start > now() then 'early' else 'ready' end, 'starts_at', a.scheduled_start,
      'expires_at', least(i.expires_at, a.scheduled_end), 'welcome', coalesce(nullif(a.welcome_message, ''), app.examora_setting(i.workspace_id, 'customWelcome')),
      'minutes', (select case when not coalesce(bool_or(r.is_unlimited), false) then round(t.minutes * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes) end
        from (select coalesce(a.time_limit, (select sum(duration_minutes) from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))) as minutes) t
        left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved' group by t.minutes),
      'sections', (select jsonb_agg(jsonb_build_object('title', t.title, 'questions', t.question_count) order by n)
        from jsonb_array_elements(a.tests) with ordinality e (p, n) join public.examora_tests t on t.id::text = p ->> 'test_id'));
  elsif app.examora_is_over(i) then
    return v || jsonb_build_object('state', 'done', 'completion', a.completion_message, 'ended_by', coalesce(i.ended_by, 'time'),
      'result', case when (v_shows or app.examora_setting(i.workspace_id, 'showResultsToCandidate') = 'true') and i.score is not null
        then jsonb_build_object('percentage', i.score, 'passed', i.passed) end);
  end if;
  return v || jsonb_build_object('state', 'running', 'ends_at', i.ends_at,
    'paper', (select shown from public.examora_papers where id = i.paper_id),
    'answers', (select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id));
end $$;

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
  update public.examora_candidates set status = 'in_progress' where id = i.candidate_id and status = 'invited';
  perform app.wake_work('examora-end', i.ends_at + interval '6 seconds');
  perform app.happened(i, 'started', '{}', jsonb_build_object('by', 'The candidate'));
  return app.examora_visit(i);
end $$;

select app.offer('public.examora_begin(text,text)', 'service_role');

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
    insert into public.examora_late_answers as l (workspace_id, invitation_id, question_id, reason, answer)
    values (i.workspace_id, i.id, v.question_id, case when v_is_over then 'late' else 'overtaken' end, v.answer)
    on conflict (invitation_id, question_id, reason) do update set answer = excluded.answer, created_at = now() where l.taken_at is null;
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

create or replace function app.examora_reopen(p_ids uuid[], p_minutes int) returns public.examora_invitations[]
language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_invitations[];
  v_ids uuid[];
begin
  with reopened as (
    update public.examora_invitations i set status = 'started', ended_by = null, completed_at = null, score = null, passed = null, risk_status = null,
      ends_at = clock_timestamp() + p_minutes * interval '1 minute', extra_minutes = extra_minutes + p_minutes
    where id = any (p_ids) and workspace_id = any (app.my_exam_workspaces()) and candidate_id <> all (app.my_own_candidates())
      and status = 'completed' and ended_by = 'time' and completed_at > now() - interval '7 days'
      and not exists (select from public.examora_responses where invitation_id = i.id and graded_at is not null)
      and not exists (select from public.examora_invitations o where o.assessment_id = i.assessment_id and o.candidate_id = i.candidate_id
        and o.status in ('sent', 'opened', 'started')) returning i.*)
  select coalesce(array_agg(r::public.examora_invitations), '{}'), coalesce(array_agg(id), '{}') into v, v_ids from reopened r;
  if v = '{}' then return v; end if;
  delete from public.examora_results where invitation_id = any (v_ids);
  update public.examora_responses set points = null, awaits_grade = false, claimed_by = null, claimed_at = null where invitation_id = any (v_ids);
  with late as (delete from public.examora_late_answers where invitation_id = any (v_ids) and reason = 'late' and taken_at is null returning *)
  insert into public.examora_responses (workspace_id, invitation_id, question_id, answer, writer) select workspace_id, invitation_id, question_id, answer, 'late' from late
  on conflict (invitation_id, question_id) do update set answer = excluded.answer, writer = excluded.writer, step = 0, updated_at = now();
  update public.examora_candidates c set status = case status when 'completed' then 'in_progress' else status end,
    average_score = (select round(avg(score), 1) from public.examora_invitations where candidate_id = c.id)
  where id in (select (r).candidate_id from unnest(v) r);
  perform app.wake_work('examora-end', clock_timestamp() + p_minutes * interval '1 minute' + interval '6 seconds');
  return v;
end $$;

create or replace function public.examora_add_time(p_ids uuid[], p_minutes int) returns int language plpgsql security definer set search_path = '' as $$
declare v public.examora_invitations[];
begin
  if coalesce(p_minutes not between 1 and 1440, true) then raise exception 'Enter between 1 and 1,440 minutes.' using errcode = 'PT422'; end if;
  with changed as (
    update public.examora_invitations i set extra_minutes = extra_minutes + p_minutes, ends_at = ends_at + p_minutes * interval '1 minute'
    where id = any (p_ids) and workspace_id = any (app.my_exam_workspaces()) and candidate_id <> all (app.my_own_candidates())
      and (status in ('sent', 'opened') or status = 'started' and not app.examora_is_over(i)) returning i.*)
  select coalesce(array_agg(c::public.examora_invitations), '{}') into v from changed c;
  v := v || app.examora_reopen(array(select unnest(p_ids) except select (r).id from unnest(v) r), p_minutes);
  if cardinality(v) > 0 then perform app.happened(v, 'given_time', '{}', jsonb_build_object('minutes', p_minutes)); end if;
  return cardinality(v);
end $$;

select app.offer('public.examora_add_time(uuid[],integer)', 'authenticated');

create or replace function public.examora_ask(p_token text, p_accommodations text[], p_reason text, p_has_papers boolean) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_by_token(p_token);
  v_is_known boolean;
begin
  if i.id is null then return null; end if;
  if i.status in ('sent', 'opened', 'started') and (select count(*) from public.examora_requests where invitation_id = i.id) < 10 then
    delete from public.examora_requests where invitation_id = i.id and status = 'pending';
    v_is_known := found;
    insert into public.examora_requests (workspace_id, invitation_id, accommodations, reason, documentation)
    values (i.workspace_id, i.id, p_accommodations, left(p_reason, 5000), p_has_papers);
    insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
    select user_id, i.workspace_id, 'examora', 'request', 'Somebody asks for a test that fits them', '', 'info', 'accessibility', 'examora_invitations', array[i.id]
    from (select user_id from public.examora_team_members where workspace_id = i.workspace_id and role = 'admin'
      union select user_id from public.workspace_members where workspace_id = i.workspace_id and role in ('owner', 'admin')) p
    -- Whoever asks in other words is still waiting for the same people.
    where not v_is_known;
  end if;
  return app.examora_visit(i);
end $$;

select app.offer('public.examora_ask(text,text[],text,boolean)', 'service_role');

create or replace function public.examora_decide_request(
  p_id uuid, p_status text, p_notes text, p_factor numeric default 1, p_extra_minutes int default 0, p_is_unlimited boolean default false
) returns void language plpgsql security definer set search_path = '' as $$
declare
  r public.examora_requests;
  i public.examora_invitations;
begin
  select * into r from public.examora_requests where id = p_id and invitation_id <> all (app.my_own_quizzes()) for update;
  perform app.require_exam(r.workspace_id, 'admin');
  if p_status not in ('approved', 'denied') or r.status <> 'pending' then
    raise exception 'Somebody has decided on this already.' using errcode = 'PT409';
  end if;
  update public.examora_requests set status = p_status, notes = nullif(trim(p_notes), ''), factor = p_factor, extra_minutes = p_extra_minutes,
    is_unlimited = p_is_unlimited, reviewed_by = auth.uid(), reviewed_at = now() where id = p_id;
  select * into i from public.examora_invitations where id = r.invitation_id for update;
  if p_status = 'approved' and i.status = 'started' and not app.examora_is_over(i) then
    -- One that was opened anew may end later than its minutes say. No end at all is the latest.
    update public.examora_invitations set ends_at = nullif(greatest(ends_at, coalesce(app.examora_end_of(i), 'infinity')), 'infinity') where id = i.id;
  end if;
end $$;

select app.offer('public.examora_decide_request(uuid,text,text,numeric,integer,boolean)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
