-- What candidates do, by the token of their link. The server's clock counts, and every answer is stored when it arrives.

-- Until when a begun test may be answered: its minutes, those given to everybody, and what an admin has granted this person.
create or replace function app.examora_end_of(i public.examora_invitations) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select case when not coalesce(bool_or(r.is_unlimited), false) then
    i.started_at + interval '1 minute' * ((p.shown ->> 'minutes')::numeric * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes)::float8 end
  from public.examora_papers p left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved'
  where p.id = i.paper_id group by p.id
$$;

-- Answers that were on their way when time was up still count.
create or replace function app.examora_is_over(i public.examora_invitations) returns boolean language sql stable set search_path = '' as $$
  select i.status <> 'started' or coalesce(clock_timestamp() > i.ends_at + interval '5 seconds', false)
$$;

create or replace function app.examora_by_token(p_token text) returns public.examora_invitations
language sql stable security definer set search_path = '' as $$
  select i from public.examora_invitations i where app.token_digest(token) = app.token_digest(p_token)
$$;

-- Why nobody can begin, or null.
create or replace function app.examora_closed(i public.examora_invitations, a public.examora_assessments) returns text
language sql stable set search_path = '' as $$
  select case
    when i.status = 'revoked' then 'This invitation was withdrawn.'
    when i.status = 'expired' or i.expires_at <= now() then 'This invitation has expired. Whoever invited you can send a new one.'
    when a.status <> 'active' or a.scheduled_end <= now() then 'This assessment is closed.' end
  where i.status in ('sent', 'opened', 'expired', 'revoked')
$$;

-- What is noted about people while they take it, by the names of the settings: nothing where none of its tests wants it.
create or replace function app.examora_notes(a public.examora_assessments) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(name, coalesce(a.anti_cheat_settings -> name, to_jsonb(app.examora_setting(a.workspace_id, name) = 'true'))), '{}')
  from unnest('{tabDetection,copyPasteBlock,rightClickBlock,fullscreenEnforce,browserFingerprint}'::text[]) name
  where (select bool_or(coalesce(settings ->> 'anti_cheat', 'true') = 'true') from public.examora_tests
    where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))
$$;

-- Where the logo lies that candidates see, or null.
create or replace function app.examora_logo(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select nullif(app.examora_setting(p_workspace_id, 'logo'), '') where app.examora_setting(p_workspace_id, 'showLogo') = 'true'
$$;

-- Everything that the candidate's page needs. What is right is never among it.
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
    'color', coalesce(a.branding ->> 'color', app.examora_setting(i.workspace_id, 'accentColor')), 'logo', app.examora_logo(i.workspace_id),
    'name', (select name from public.examora_candidates where id = i.candidate_id), 'now', clock_timestamp(),
    'notes', app.examora_notes(a),
    'request', (select jsonb_build_object('status', status, 'accommodations', accommodations, 'note', notes)
      from public.examora_requests where invitation_id = i.id order by requested_at desc limit 1),
    'granted', (select coalesce(jsonb_agg(distinct name), '[]') from public.examora_requests r, unnest(accommodations) name where invitation_id = i.id and status = 'approved'));
  if i.status in ('sent', 'opened') then
    return v || jsonb_build_object('state', case when a.scheduled_start > now() then 'early' else 'ready' end, 'starts_at', a.scheduled_start,
      'expires_at', least(i.expires_at, a.scheduled_end), 'welcome', coalesce(nullif(a.welcome_message, ''), app.examora_setting(i.workspace_id, 'customWelcome')),
      'minutes', (select case when not coalesce(bool_or(r.is_unlimited), false) then floor(t.minutes * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes) end
        from (select coalesce(a.time_limit, (select sum(duration_minutes) from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))) as minutes) t
        left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved' group by t.minutes),
      'sections', (select jsonb_agg(jsonb_build_object('title', t.title, 'questions', t.question_count) order by n)
        from jsonb_array_elements(a.tests) with ordinality e (p, n)
          join public.examora_tests t on t.id::text = p ->> 'test_id' and t.workspace_id = a.workspace_id));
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

-- Looked at, and nothing more: programs that check mail open links, too.
create or replace function public.examora_open(p_token text, p_network text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations := app.examora_by_token(p_token);
begin
  if i.id is null then
    perform app.let_visitor('quiz', p_network);
    return null;
  end if;
  if i.status = 'sent' and coalesce(i.expires_at > now(), true) then
    update public.examora_invitations set status = 'opened', opened_at = now() where id = i.id and status = 'sent' returning * into i;
    if i.id is null then i := app.examora_by_token(p_token); end if;
  end if;
  return app.examora_visit(i);
end $$;
select app.offer('public.examora_open(text,text)', 'service_role');

-- Starts the clock, once.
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

-- Stores answers, each of which names the one that it replaces, and ends the test where the candidate says so: together, and
-- once, however often a broken connection sends it. What another window has overtaken, or comes too late, is kept beside.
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

-- Ends a test, scores what a program can, and leaves the rest to people.
create or replace function app.examora_finish(p_id uuid, p_by text) returns void language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations;
begin
  update public.examora_invitations set status = 'completed', ended_by = p_by, completed_at = case p_by when 'time' then least(now(), ends_at) else now() end
  where id = p_id and status = 'started' returning * into i;
  if i.id is null then return; end if;
  update public.examora_candidates set status = 'completed' where id = i.candidate_id and status in ('invited', 'in_progress');
  update public.examora_invitations set risk_status = 'pending'
  where id = i.id and exists (select from public.examora_signals where invitation_id = i.id and kind <> 'device_switch');
  perform app.happened(i, 'submitted', '{}', jsonb_build_object('by', case p_by when 'time' then 'The clock' else 'The candidate' end));
  perform app.examora_score(i.id);
end $$;

-- Ends the tests whose time is up, and says when to look again.
create or replace function public.examora_end_due() returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_count int := 0;
begin
  for v_id in
    select id from public.examora_invitations where status = 'started' and ends_at < clock_timestamp() - interval '5 seconds'
    order by ends_at limit 50 for update skip locked
  loop
    perform app.examora_finish(v_id, 'time');
    v_count := v_count + 1;
  end loop;
  if v_count = 0 then
    perform app.wake_work('examora-end', greatest(min(ends_at) + interval '6 seconds', now() + interval '2 seconds')) from public.examora_invitations where status = 'started';
  end if;
  return v_count > 0;
end $$;
select app.offer('public.examora_end_due()', 'service_role');

-- Opens tests anew that the clock has ended, for so many minutes from now: while the server was away, nobody could answer. What
-- arrived after the end counts then. Whoever handed in has done so, and what a person has graded already stands still.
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

-- More minutes for everybody who is at it, or about to be, or was cut off: after an outage, say.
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

-- A candidate asks for what they need. Only admins read why.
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

-- Until the test begins, an admin may think again: "p_was" is what they saw, since a colleague may have decided meanwhile.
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

-- A test to practise with. Its answers are scored and forgotten.
create or replace function public.examora_practice(p_code text, p_network text, p_answers jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_paper public.examora_papers;
begin
  select * into a from public.examora_assessments where practice_code = p_code and status <> 'archived';
  if a.id is null or not app.let_visitor('practice ' || a.id, p_network, 1000) then return null; end if;
  v_paper := app.examora_paper(a);
  if p_answers is null then
    return jsonb_build_object('state', 'practice', 'id', a.id, 'workspace_id', a.workspace_id, 'title', a.title, 'description', a.description, 'color', a.branding ->> 'color',
      'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(a.workspace_id, 'companyName'), ''),
        (select name from public.workspaces where id = a.workspace_id)), 'logo', app.examora_logo(a.workspace_id), 'paper', v_paper.shown);
  end if;
  return app.examora_sum(v_paper.key, (
    select coalesce(jsonb_object_agg(id, app.examora_points(q, p_answers -> id)), '{}') from jsonb_each(v_paper.key -> 'questions') e (id, q)));
end $$;
select app.offer('public.examora_practice(text,text,jsonb)', 'service_role');
