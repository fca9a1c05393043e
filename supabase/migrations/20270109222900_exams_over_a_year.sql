-- Since when an invitation lasts that was sent anew after its end.
alter table public.examora_invitations add column renewed_at timestamptz;
select app.keep_days_readable('public.examora_invitations');
-- Subject and text of a letter as they went out, whatever has changed since.
alter table public.examora_messages add column written jsonb;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function examora_grade(uuid,numeric,text);

drop function examora_hand_over(uuid,jsonb);

create or replace function app.examora_until(p_workspace_id uuid, p_days int) returns timestamptz language sql stable set search_path = '' as $$
  select (date_trunc('day', now() at time zone zone) + (p_days + 1) * interval '1 day' - interval '1 second') at time zone zone
  from app.workspace_zone(p_workspace_id) zone
$$;

create or replace function app.examora_known_questions(a public.examora_assessments) returns uuid[]
language sql stable security definer set search_path = '' as $$
  with recursive kin (id, copied_from) as (
    select id, copied_from from public.examora_questions where test_id in (select app.as_id(t ->> 'test_id') from jsonb_array_elements(a.tests) t)
    union
    -- Two tests that share a question of the bank are no copies of each other.
    select q.id, q.copied_from from kin k join public.examora_questions q on q.id = k.copied_from or q.copied_from = k.id
    where q.test_id is not null and q.workspace_id = a.workspace_id
  )
  select coalesce(array_agg(id), '{}') from kin
$$;

create or replace function public.examora_invite(
  p_assessment_id uuid, p_candidate_ids uuid[], p_expires_at timestamptz default null, p_subject text default null, p_body text default null,
  p_again boolean default false
) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_gaps text[];
  v_asked uuid[];
  v_known uuid[];
  v public.examora_invitations[];
begin
  select * into a from public.examora_assessments where id = p_assessment_id for update;
  perform app.require_exam(a.workspace_id);
  v_gaps := app.examora_gaps(a);
  if a.status in ('closed', 'archived') then raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif v_gaps <> '{}' then raise exception 'Nobody can be invited yet. %', v_gaps[1] using errcode = 'PT422';
  elsif a.scheduled_end <= now() then raise exception 'This assessment closed on its last day. Let it close later to invite people.' using errcode = 'PT422';
  elsif p_expires_at <= now() then raise exception 'The invitation would end before it arrives.' using errcode = 'PT422';
  elsif cardinality(p_candidate_ids) > 1000 then raise exception 'Invite no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  update public.examora_assessments set status = 'active' where id = a.id and status = 'draft';
  if not p_again then
    v_asked := app.examora_known_questions(a);
    v_known := array(select i.candidate_id from public.examora_invitations i join public.examora_papers p on p.id = i.paper_id
      where i.candidate_id = any (p_candidate_ids) and i.status = 'completed' and (i.assessment_id = a.id or p.question_ids && v_asked));
  end if;
  with added as (
    insert into public.examora_invitations (workspace_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, expires_at, created_by)
    select a.workspace_id, a.id, c.id, c.name, c.email, a.title, p_expires_at, auth.uid() from public.examora_candidates c
    where c.id = any (p_candidate_ids) and c.workspace_id = a.workspace_id and c.id <> all (app.my_own_candidates())
      and c.id <> all (coalesce(v_known, '{}'))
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

create or replace function public.examora_resend_invitation(p_id uuid, p_subject text, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_open_invitation(p_id, '{sent,opened,expired}', 'This invitation was taken up or withdrawn. Invite them anew.');
  v_zone constant text := app.workspace_zone(i.workspace_id);
begin
  if exists (select from public.examora_assessments where id = i.assessment_id and (status <> 'active' or scheduled_end <= now())) then
    raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif i.status = 'expired' and exists (select from public.examora_invitations
    where assessment_id = i.assessment_id and candidate_id = i.candidate_id and status in ('sent', 'opened', 'started')) then
    raise exception 'They have a newer invitation to this assessment.' using errcode = 'PT409';
  end if;
  if i.expires_at < now() + interval '1 day' then
    i.expires_at := app.examora_until(i.workspace_id, greatest((i.expires_at at time zone v_zone)::date - (coalesce(i.renewed_at, i.created_at) at time zone v_zone)::date, 1));
    i.renewed_at := now();
  end if;
  update public.examora_invitations set status = 'sent', reminded_at = null, expires_at = i.expires_at, renewed_at = i.renewed_at
  where id = i.id returning * into i;
  perform app.examora_write(i.workspace_id, array[i.candidate_id], 'assessment_invite', p_subject, p_body, i.assessment_id);
  perform app.happened(i, 'invited_again');
end $$;

select app.offer('public.examora_resend_invitation(uuid,text,text)', 'authenticated');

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

  -- Once, so many days before the end, and never right after the invitation itself, nor to a door that is closed.
  for i in
    select n.* from public.examora_invitations n join public.examora_assessments a on a.id = n.assessment_id
    where n.status in ('sent', 'opened') and a.status = 'active' and n.reminded_at is null
      and least(n.expires_at, a.scheduled_end) between now() and now() + interval '31 days'
      and greatest(n.created_at, n.sent_at) < now() - interval '1 day'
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
    -- A question may have counted more for some than for others: each answer is measured by what it could reach.
    select r.question_id, count(*) filter (where not app.examora_is_blank(r.answer)) as answered, sum(r.points / nullif(q.most, 0)) as shares,
      bool_and(r.points is not null) as is_judged, corr((r.points / nullif(q.most, 0))::float8, d.score::float8) as discrimination
    from done d join public.examora_responses r on r.invitation_id = d.id join question q on q.paper_id = d.paper_id and q.id = r.question_id group by 1
  )
  select q.id, p_assessment_id, min(q.workspace_id::text)::uuid, (array_agg(q.text order by q.created_at desc))[1], min(q.type), sum(q.asked), coalesce(max(a.answered), 0),
    -- Whoever left it out has no points for it.
    case when bool_and(coalesce(a.is_judged, true)) then round(coalesce(max(a.shares), 0) / sum(q.asked) filter (where q.most > 0), 4) end,
    case when max(a.answered) >= 10 then round(max(a.discrimination)::numeric, 3) end
  from question q left join answer a on a.question_id = q.id group by q.id having sum(q.asked) > 0;
end $$;

select app.offer('public.examora_count_figures(uuid)', 'service_role');

create or replace function public.examora_grade(p_id uuid, p_points numeric, p_note text default null, p_seen jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r constant public.examora_responses := app.examora_answer(p_id);
  v_most constant numeric := (select (key -> 'questions' -> r.question_id::text ->> 'points')::numeric
    from public.examora_papers p join public.examora_invitations i on i.paper_id = p.id where i.id = r.invitation_id);
begin
  if not exists (select from public.examora_invitations where id = r.invitation_id and status = 'completed') then
    raise exception 'This test is still being taken.' using errcode = 'PT409';
  elsif coalesce(p_points not between 0 and v_most, true) then
    raise exception 'Enter between 0 and % points.', v_most using errcode = 'PT422';
  elsif r.graded_at is not null and r.graded_by is distinct from auth.uid() and r.workspace_id <> all (app.my_exam_workspaces()) then
    raise exception '% has graded this answer already.', app.person_label(r.graded_by) using errcode = 'PT409';
  elsif r.answer <> p_seen -> 'answer' then
    raise exception 'Another answer counts here by now. Read it before you grade it.' using errcode = 'PT409';
  elsif p_seen is not null and coalesce(abs(r.points - (p_seen ->> 'points')::numeric) > 0.005, r.points is distinct from (p_seen ->> 'points')::numeric) then
    raise exception 'This answer has % points by now, from %. Look at it again before you change them.',
      coalesce(trim_scale(round(r.points, 2))::text, 'no'), coalesce(app.person_label(r.graded_by), 'its key') using errcode = 'PT409';
  end if;
  update public.examora_responses set points = p_points, grade_note = nullif(trim(p_note), ''), awaits_grade = false, graded_by = auth.uid(), graded_at = now(),
    claimed_by = null, claimed_at = null where id = r.id;
  perform app.examora_score(r.invitation_id);
end $$;

select app.offer('public.examora_grade(uuid,numeric,text,jsonb)', 'authenticated');

create or replace function public.examora_handle_message(p_id uuid, p_act text) returns void language plpgsql security definer set search_path = '' as $$
declare m public.examora_messages;
begin
  select * into m from public.examora_messages where id = p_id and candidate_id <> all (app.my_own_candidates()) for update;
  perform app.require_exam(m.workspace_id);
  if p_act = 'star' then update public.examora_messages set is_starred = not is_starred where id = m.id;
  elsif p_act = 'cancel' and m.status = 'scheduled' then delete from public.examora_messages where id = m.id;
  elsif p_act = 'retry' and m.status in ('failed', 'bounced', 'scheduled') then
    update public.examora_messages set status = 'scheduled', due_at = now(), problem = null, letter_id = null, written = null where id = m.id;
    perform app.wake_work('examora-letters');
  else raise exception 'This letter is on its way already.' using errcode = 'PT409'; end if;
end $$;

select app.offer('public.examora_handle_message(uuid,text)', 'authenticated');

create or replace function public.examora_due_letters(p_most int default 50) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', m.id, 'subject', m.subject, 'body', m.body, 'color', coalesce(a.branding ->> 'color', app.examora_setting(m.workspace_id, 'accentColor')),
    'candidate_name', c.name, 'candidate_email', c.email, 'assessment_name', a.title, 'token', i.token, 'kind', m.kind,
    'company_name', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(m.workspace_id, 'companyName'), ''), w.name),
    'duration', coalesce(a.time_limit, (select sum(t.duration_minutes) from public.examora_tests t where t.id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))),
    'deadline', least(i.expires_at, a.scheduled_end), 'zone', app.workspace_zone(m.workspace_id),
    'sender', coalesce(nullif(app.examora_setting(m.workspace_id, 'senderName'), ''), w.name),
    'reply_to', coalesce(nullif(app.examora_setting(m.workspace_id, 'replyTo'), ''), u.email))), '[]')
  from (select * from public.examora_messages where status = 'scheduled' and due_at <= now() order by due_at, id limit p_most) m
  join public.examora_candidates c on c.id = m.candidate_id join public.workspaces w on w.id = m.workspace_id
  left join public.examora_invitations i on i.id = m.invitation_id left join public.examora_assessments a on a.id = i.assessment_id
  -- Answers to the letters of somebody who has left go to who is there.
  left join auth.users u on u.id = app.first_here(m.workspace_id, m.created_by)
$$;

select app.offer('public.examora_due_letters(integer)', 'service_role');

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
  -- While a letter waited for its turn, its test may have been taken, or have closed.
  select * into i from public.examora_invitations where id = m.invitation_id;
  select * into a from public.examora_assessments where id = i.assessment_id;
  if m.kind = 'reminder' and i.status not in ('sent', 'opened') then
    delete from public.examora_messages where id = m.id;
    return;
  elsif m.body like '%{{assessment_link}}%' and app.examora_closed(i, a) is not null then
    update public.examora_messages set status = 'failed', problem = 'Its link leads to a test that has closed. Invite them anew.' where id = m.id;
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

create or replace function app.examora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  i public.examora_invitations;
  v_known jsonb;
begin
  select id, workspace_id, assessment_id, candidate_id, called, status, score, passed, created_by
  into i.id, i.workspace_id, i.assessment_id, i.candidate_id, i.called, i.status, i.score, i.passed, i.created_by
  from public.examora_invitations where id = p_record_id;
  perform app.require_exam(i.workspace_id);
  v_known := to_jsonb(i) || p_details || jsonb_build_object('candidate', (select name from public.examora_candidates where id = i.candidate_id),
    'assessment', (select title from public.examora_assessments where id = i.assessment_id));
  case p_action
    when 'tell_team' then
      perform app.notify(i, 'rule', app.exam_people(i.workspace_id, i.candidate_id) || i.created_by,
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'tag_candidate' then perform public.change_tags('examora_candidates', array[i.candidate_id], p_settings ->> 'tag');
    when 'write_letter' then
      perform public.examora_write(i.workspace_id, array[i.candidate_id], p_settings ->> 'letter', l ->> 'subject', l ->> 'body')
      from app.examora_letter(i.workspace_id, p_settings ->> 'letter') l;
    when 'invite' then
      perform public.examora_invite(app.as_id(p_settings ->> 'assessment'), array[i.candidate_id], app.examora_until(i.workspace_id, 14), l ->> 'subject', l ->> 'body')
      from app.examora_letter(i.workspace_id, 'assessment_invite') l;
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.examora_is_blank(p_answer jsonb) returns boolean language sql immutable set search_path = '' as $$
  select p_answer is null or p_answer in ('null', '""', '[]', '{}') or coalesce(p_answer ->> 'text' !~ '\S', false) or jsonb_typeof(p_answer) = 'string' and trim(p_answer #>> '{}') = ''
$$;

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
set check_function_bodies = on;
-- End of the functions.
