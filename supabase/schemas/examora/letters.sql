-- Letters to candidates. What was written counts as sent once the mail server has taken it; a young workspace reaches a few
-- people a day, and the others the day after.

create or replace function app.examora_write(
  p_workspace_id uuid, p_candidate_ids uuid[], p_kind text, p_subject text, p_body text, p_assessment_id uuid default null, p_at timestamptz default now()
) returns int language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if trim(coalesce(p_subject, '')) = '' or trim(coalesce(p_body, '')) = '' then raise exception 'A letter needs a subject and a text.' using errcode = 'PT422'; end if;
  insert into public.examora_messages (workspace_id, candidate_id, invitation_id, kind, subject, body, due_at, created_by)
  select p_workspace_id, c.id, i.id, p_kind, p_subject, p_body, greatest(p_at, now()), auth.uid()
  from public.examora_candidates c left join lateral (
    select id from public.examora_invitations where candidate_id = c.id and (p_assessment_id is null or assessment_id = p_assessment_id) and status <> 'revoked'
    order by status in ('sent', 'opened', 'started') desc, created_at desc limit 1) i on true
  where c.id = any (p_candidate_ids) and c.workspace_id = p_workspace_id;
  get diagnostics v_count = row_count;
  perform app.wake_work('examora-letters', greatest(p_at, now()));
  return v_count;
end $$;

create or replace function public.examora_write(
  p_workspace_id uuid, p_candidate_ids uuid[], p_kind text, p_subject text, p_body text, p_at timestamptz default now()
) returns int language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id);
  if cardinality(p_candidate_ids) > 1000 then raise exception 'Write to no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  return app.examora_write(p_workspace_id, array(select unnest(p_candidate_ids) except select unnest(app.my_own_candidates())), p_kind, p_subject, p_body, null, p_at);
end $$;
select app.offer('public.examora_write(uuid,uuid[],text,text,text,timestamptz)', 'authenticated');

-- Stars a letter, tries one again that failed, or takes back one that hasn't left.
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

-- The letters that are due, with all that their names in double braces stand for.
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

-- Hands a written letter over to be sent, and keeps its words as they went out. One too many for today waits for tomorrow.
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

create or replace function public.examora_next_letter() returns timestamptz language sql stable security definer set search_path = '' as $$
  select min(due_at) from public.examora_messages where status = 'scheduled'
$$;
select app.offer('public.examora_next_letter()', 'service_role');

create or replace function app.examora_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  with told as (
    update public.examora_messages m set
      status = case event when 'sent' then 'sent' when 'bounced' then 'bounced' else 'failed' end,
      sent_at = case event when 'sent' then now() else sent_at end, problem = left(e ->> 'error', 1000)
    from (select (e ->> 'id')::uuid as id, e ->> 'event' as event, e from jsonb_array_elements(p_events) e) t
    where m.letter_id = t.id and event in ('sent', 'failed', 'bounced', 'uncertain', 'dropped') returning m.*)
  update public.examora_invitations i set sent_at = t.sent_at from told t
  where i.id = t.invitation_id and t.kind = 'assessment_invite' and t.status = 'sent';
end $$;

-- By which ways people heard of something, how much of it didn't arrive, and how often each letter went out.
create or replace function public.examora_notice_figures(p_workspace_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_exam(p_workspace_id);
  return jsonb_build_object(
    'letters', (select coalesce(jsonb_object_agg(kind, jsonb_build_object('sent', sent, 'failed', failed)), '{}') from (
      select kind, count(*) filter (where status = 'sent') as sent, count(*) filter (where status in ('failed', 'bounced')) as failed
      from public.examora_messages where workspace_id = p_workspace_id group by 1) l),
    'notices', (select count(*) from public.notices where workspace_id = p_workspace_id and app = 'examora'),
    'webhooks', (select jsonb_build_object('sent', count(*) filter (where status = 'delivered'), 'failed', count(*) filter (where status = 'failed'))
      from public.webhook_deliveries where workspace_id = p_workspace_id and app = 'examora'));
end $$;
select app.offer('public.examora_notice_figures(uuid)', 'authenticated');

-- Sends a letter to whoever looks after it, as an invented candidate would get it.
create or replace function public.examora_try_letter(p_workspace_id uuid, p_subject text, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_email constant text := app.my_email();
begin
  perform app.require_exam(p_workspace_id);
  if trim(coalesce(p_subject, '')) = '' or trim(coalesce(p_body, '')) = '' then raise exception 'A letter needs a subject and a text.' using errcode = 'PT422'; end if;
  if length(p_subject) > 500 or length(p_body) > 20000 then raise exception 'This letter is too long.' using errcode = 'PT422'; end if;
  perform public.count_letter(v_email, auth.uid(), p_workspace_id, 'trial letter', null);
  perform public.schedule_work('examora-try-letter', (select jsonb_build_object('workspace_id', w.id, 'candidate_email', v_email, 'reply_to', v_email,
    'subject', p_subject, 'body', p_body, 'color', app.examora_setting(w.id, 'accentColor'), 'zone', app.workspace_zone(w.id),
    'company_name', coalesce(nullif(app.examora_setting(w.id, 'companyName'), ''), w.name), 'sender', coalesce(nullif(app.examora_setting(w.id, 'senderName'), ''), w.name))
    from public.workspaces w where w.id = p_workspace_id));
end $$;
select app.offer('public.examora_try_letter(uuid,text,text)', 'authenticated');

create or replace function public.examora_hand_over_trial(p_workspace_id uuid, p_email text, p_mail jsonb) returns void
language sql security definer set search_path = '' as $$
  select app.send_letter('examora', p_workspace_id, p_email, p_mail)
$$;
select app.offer('public.examora_hand_over_trial(uuid,text,jsonb)', 'service_role');
