-- ---------------------------------------------------------------- workflows remember their place by its step

alter table public.inkseal_workflow_runs
  -- The step where it stands; none before the first.
  add column step_id text,
  -- What that step came to so far: a line of `inkseal_workflow_step_results`.
  add column result_id uuid,
  add column tries integer not null default 0,
  -- When it goes on; none while only an event or a decision can wake it.
  add column due_at timestamptz;
update public.inkseal_workflow_runs r set
  step_id = coalesce(nullif(steps -> position ->> 'id', ''), position::text),
  result_id = (select s.id from public.inkseal_workflow_step_results s
    where s.run_id = r.id and s.position = r.position and s.status in ('running', 'pending') order by created_at desc limit 1),
  due_at = (select min(case w.status when 'running' then now() else w.due_at end) from public.due_work w
    where w.kind = 'inkseal-workflow' and w.status in ('waiting', 'running') and w.payload ->> 'run_id' = r.id::text)
where status = 'running';
alter table public.inkseal_workflow_runs drop column position;

alter table public.inkseal_notification_preferences add column email_on_failed boolean not null default true;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.wake_run(inkseal_workflow_step_results);

create or replace function app.follow_event() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_event text := case new.action when 'signed_in_person' then 'signed' when 'completed_in_person' then 'completed' else new.action end;
  v_document public.inkseal_documents;
  v_signer public.inkseal_signers;
  v_result public.inkseal_workflow_step_results;
begin
  select * into v_document from public.inkseal_documents where id = new.document_id;
  if v_document.id is null then return null; end if;
  select * into v_signer from public.inkseal_signers where id = new.signer_id;

  if v_event = 'viewed' then
    perform app.tell_member(v_document, coalesce(v_document.owner_id, v_document.created_by), 'viewed', v_signer.name || ' is reading it');
  end if;

  perform app.tell_webhooks('inkseal', v_document.workspace_id, 'agreement.' || v_event, jsonb_strip_nulls(jsonb_build_object(
    'agreement', jsonb_build_object('id', v_document.id, 'title', v_document.title, 'status', v_document.status,
      'document_type', v_document.document_type, 'created_at', v_document.created_at, 'expires_at', v_document.expires_at,
      'completed_at', v_document.completed_at),
    'signer', case when v_signer.id is not null then jsonb_build_object(
      'id', v_signer.id, 'name', v_signer.name, 'email', v_signer.email, 'status', v_signer.status) end)));

  perform public.schedule_work('inkseal-integration', jsonb_build_object(
    'integration_id', i.id, 'lane', i.id, 'document_id', v_document.id, 'event', v_event, 'signer', v_signer.name))
  from public.inkseal_integrations i where i.workspace_id = v_document.workspace_id and i.is_connected
    and v_event in ('sent', 'signed', 'completed', 'declined', 'expired');

  for v_result in
    update public.inkseal_workflow_step_results s set status = 'completed', output = 'It happened: ' || v_event
    from public.inkseal_workflow_runs r
    where r.id = s.run_id and r.document_id = v_document.id and r.status = 'running'
      and s.status = 'pending' and s.waits_for = v_event returning s.*
  loop perform app.wake_paused_run(v_result.run_id); end loop;

  insert into public.inkseal_workflow_runs (workspace_id, workflow_id, document_id, event, created_by)
  select w.workspace_id, w.id, v_document.id, v_event, null from public.inkseal_workflows w
  where w.workspace_id = v_document.workspace_id and w.is_active and w.trigger_event = v_event
    and not exists (select from public.inkseal_workflow_agreements a where a.document_id = v_document.id and a.workflow_id = w.id)
    -- What a workflow does to an agreement at this moment is no event for itself.
    and not exists (
      select from public.inkseal_workflow_runs r join public.inkseal_workflow_step_results s on s.id = r.result_id
      where r.document_id = v_document.id and r.workflow_id = w.id and r.status = 'running' and s.status = 'running'
        and r.due_at <= now()
        and (s.step_type, v_event) in (('send', 'sent'), ('update_status', 'voided')));
  return null;
end $$;

create or replace function public.inkseal_start_bulk(p_job jsonb, p_recipients jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid := (p_job ->> 'workspace_id')::uuid;
  v_job_id uuid;
  v_recipient jsonb;
  v_position bigint;
  v_document_id uuid;
  v_error text;
begin
  if not coalesce(v_workspace_id = any (app.my_agreement_workspaces()), false) then
    raise exception 'You can''t send agreements in this workspace.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_recipients) not between 1 and 500 then
    raise exception 'Send to between 1 and 500 people at a time.' using errcode = '22023';
  end if;
  perform app.require_few_fields((select jsonb_agg(s) from jsonb_array_elements(p_recipients) r, jsonb_array_elements(app.list(r -> 'signers')) s), 20000);
  insert into public.inkseal_bulk_jobs (workspace_id, template_id, template_name, message, total_recipients)
  values (v_workspace_id, (p_job ->> 'template_id')::uuid, coalesce(p_job ->> 'template_name', ''),
    nullif(trim(p_job ->> 'message'), ''), jsonb_array_length(p_recipients))
  returning id into v_job_id;

  for v_recipient, v_position in select value, ordinality - 1 from jsonb_array_elements(p_recipients) with ordinality loop
    v_document_id := null;
    v_error := null;
    -- One that can't be made doesn't keep the others waiting.
    begin
      v_document_id := app.write_envelope(
        (v_recipient -> 'document') || jsonb_build_object(
          'workspace_id', v_workspace_id, 'bulk_job_id', v_job_id, 'status', 'draft'),
        v_recipient -> 'signers', jsonb_build_object('bulk_job_id', v_job_id, 'user_id', auth.uid())) ->> 'id';
    exception when others then
      v_error := sqlerrm;
    end;
    insert into public.inkseal_bulk_recipients (
      workspace_id, job_id, position, name, email, custom_fields, status, error, document_id)
    values (v_workspace_id, v_job_id, v_position, v_recipient ->> 'name', v_recipient ->> 'email',
      coalesce(v_recipient -> 'custom_fields', '{}'), case when v_error is null then 'pending' else 'failed' end,
      v_error, v_document_id);
  end loop;
  perform public.schedule_work('inkseal-bulk', jsonb_build_object('job_id', v_job_id), now(), v_job_id::text);
  return v_job_id;
end $$;

select app.offer('public.inkseal_start_bulk(jsonb,jsonb)', 'authenticated');

create or replace function app.require_few_fields(p_signers jsonb, p_most integer default 5000) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if p_most < (select count(*) + sum(jsonb_array_length(app.list(s -> 'fields'))) from jsonb_array_elements(app.list(p_signers)) s) then
    raise exception 'These are too many fields at once: at most % can be sent.', p_most using errcode = 'PT413', detail = 'too_many';
  end if;
end $$;

create or replace function public.inkseal_add_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  if not coalesce((p_document ->> 'workspace_id')::uuid = any (app.my_agreement_workspaces()), false) then
    raise exception 'You can''t send agreements in this workspace.' using errcode = '42501';
  end if;
  perform app.require_few_fields(p_signers);
  return app.write_envelope(p_document, p_signers, p_event || jsonb_build_object('user_id', auth.uid()));
end $$;

select app.offer('public.inkseal_add_envelope(jsonb,jsonb,jsonb)', 'authenticated');

create or replace function app.is_own_agreement(p_document public.inkseal_documents) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(auth.uid() in (p_document.owner_id, p_document.created_by), false)
    or app.stands_in(coalesce(p_document.owner_id, p_document.created_by), p_document.id)
$$;

create or replace function app.refuse_colleague(p_document public.inkseal_documents) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  raise exception 'This agreement belongs to %. Only they can do this, or give it to you.', coalesce((
    select coalesce(display_name, email) from public.profiles
    where user_id = coalesce(p_document.owner_id, p_document.created_by)), 'someone who has left')
    using errcode = '42501';
end $$;

create or replace function public.inkseal_require_own(p_document_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  select * into v_document from public.inkseal_documents
  where id = p_document_id and workspace_id = any (app.my_agreement_workspaces());
  if v_document.id is null then
    raise exception 'This agreement doesn’t exist, or is not open to you.' using errcode = 'PT404', detail = 'not_found';
  elsif not app.is_own_agreement(v_document) then
    perform app.refuse_colleague(v_document);
  end if;
end $$;

select app.offer('public.inkseal_require_own(uuid)', 'authenticated');

create or replace function app.guard_sent() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  for v_document in
    select * from public.inkseal_documents where id in (new.document_id, old.document_id) and status <> 'draft'
  loop
    if not app.is_own_agreement(v_document) then perform app.refuse_colleague(v_document); end if;
  end loop;
  return coalesce(new, old);
end $$;

create or replace function app.guard_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_signed boolean;
  v_is_admin boolean;
  -- Anyone who edits may file it, and an admin withdraw it or give it to someone else when a colleague is gone.
  v_open text[] := '{folder_id,tags,priority,updated_at}';
begin
  if tg_op = 'INSERT' then
    if new.owner_id <> auth.uid() then
      raise exception 'An agreement begins in the name of whoever makes it.' using errcode = '42501';
    end if;
    if new.status not in ('draft', 'sent', 'pending')
      or num_nonnulls(new.signed_file_url, new.completed_at, new.voided_at, new.sent_at) > 0 then
      raise exception 'An agreement begins as a draft.' using errcode = '42501';
    end if;
    return new;
  end if;
  v_is_signed := exists (
    select from public.inkseal_signers where document_id = old.id and status in ('signed', 'completed'));
  v_is_admin := old.workspace_id = any (app.my_workspaces('admin'));
  if tg_op = 'DELETE' then
    if app.is_held(old) then
      raise exception '“%” is under a legal hold and can’t be deleted.', old.title using errcode = '42501';
    elsif v_is_signed and not v_is_admin then
      raise exception 'Someone has signed this agreement. Only an admin can delete it.' using errcode = '42501';
    elsif old.status <> 'draft' and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    end if;
    return old;
  end if;
  if (old.status <> 'draft' or new.status <> 'draft' or new.scheduled_send_at is distinct from old.scheduled_send_at)
    and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
  end if;
  if new.status = 'voided' and old.status <> 'voided' then new.voided_at := now(); end if;
  if (new.signed_file_url, new.completed_at, new.sent_at, new.workspace_id)
      is distinct from (old.signed_file_url, old.completed_at, old.sent_at, old.workspace_id)
    or new.voided_at is distinct from old.voided_at and new.status is not distinct from old.status
    or new.status <> old.status and not (
      old.status in ('draft', 'sent', 'pending') and new.status in ('sent', 'pending', 'voided')
      or old.status in ('in_progress', 'expired') and new.status = 'voided') then
    raise exception 'Only signing changes how far an agreement is signed.' using errcode = '42501';
  end if;
  if old.status <> 'draft' and (new.file_url, new.file_name, new.page_count)
      is distinct from (old.file_url, old.file_name, old.page_count) then
    raise exception 'This agreement was sent: its file stays as the signers saw it.' using errcode = '42501';
  end if;
  if v_is_signed and (new.title, new.signing_order) is distinct from (old.title, old.signing_order) then
    raise exception 'Someone has signed this agreement: it stays as it is.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.tell_of_owner() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.owner_id is distinct from auth.uid() then
    perform app.tell_member(new, new.owner_id, 'assigned', 'This agreement is now yours');
  end if;
  if new.status <> 'draft' then
    perform app.note_agreement(new.id, null, 'handed_over', '{}', jsonb_build_object('user_id', auth.uid(),
      'to', (select coalesce(display_name, email) from public.profiles where user_id = new.owner_id)));
  end if;
  return null;
end $$;

create or replace function public.inkseal_cancel_session(p_session_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.inkseal_in_person_sessions set status = 'cancelled'
  where id = p_session_id and status = 'active' and workspace_id = any (app.my_agreement_workspaces())
    and (initiated_by = auth.uid() or workspace_id = any (app.my_workspaces('admin')));
  if not found then
    raise exception 'This session has ended already, or somebody else began it.' using errcode = 'PT404';
  end if;
end $$;

select app.offer('public.inkseal_cancel_session(uuid)', 'authenticated');

create or replace function app.plan_notice_mail() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_preferences public.inkseal_notification_preferences;
begin
  select * into v_preferences from public.inkseal_notification_preferences where user_id = new.user_id;
  if v_preferences.id is null then
    select * into v_preferences from jsonb_populate_record(null::public.inkseal_notification_preferences,
      '{"email_on_signed": true, "email_on_completed": true, "email_on_declined": true, "email_on_viewed": false,
        "email_on_comment": true, "email_on_expired": true, "email_on_assigned": true, "email_on_failed": true, "digest_frequency": "instant",
        "timezone": "UTC"}');
  end if;
  if coalesce((to_jsonb(v_preferences) ->> ('email_on_' || new.type))::boolean, false) then
    new.mail_at := app.mail_time(v_preferences);
    -- Whatever is due for one person at the same time goes out as one letter.
    if new.mail_at is not null then
      perform public.schedule_work('inkseal-notice-mail', jsonb_build_object('user_id', new.user_id, 'lane', new.user_id),
        new.mail_at, format('%s %s', new.user_id, new.mail_at));
    end if;
  end if;
  return new;
end $$;

create or replace function app.tell_signing_people(
  p_workspace_id uuid, p_people uuid[], p_type text, p_title text, p_text text default null, p_document_id uuid default null
) returns void language sql set search_path = '' as $$
  with editors as (
    select user_id, role from public.workspace_members
    where workspace_id = p_workspace_id and role in ('owner', 'admin', 'editor')
  ), concerned as (
    select user_id from editors where user_id = any (p_people)
  )
  insert into public.inkseal_notifications (workspace_id, user_id, document_id, type, title, description, document_name)
  select p_workspace_id, p.user_id, d.id, p_type, p_title, p_text, d.title
  from (
    select user_id from concerned
    union select user_id from editors where role in ('owner', 'admin') and not exists (select from concerned)
  ) p left join public.inkseal_documents d on d.id = p_document_id
$$;

create or replace function app.tell_of_delivery() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_signing_people(new.workspace_id, '{}', 'failed',
    format('“%s” no longer reaches its webhook', w.name),
    format('%s (%s). It can be sent again under “Webhooks”.', new.error, new.event),
    (select id from public.inkseal_documents where id::text = new.payload #>> '{agreement,id}'))
  from public.inkseal_webhooks w where w.id = new.webhook_id;
  return null;
end $$;

create or replace function app.tell_of_given_up() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_document public.inkseal_documents;
  v_run public.inkseal_workflow_runs;
begin
  select * into v_document from public.inkseal_documents where id::text = new.payload ->> 'document_id';
  if new.kind = 'inkseal-workflow' then
    update public.inkseal_workflow_runs set status = 'failed'
    where id::text = new.payload ->> 'run_id' and status = 'running' returning * into v_run;
    if v_run.id is not null then perform app.tell_of_run(v_run, new.last_error); end if;
  elsif v_document.id is not null then
    perform app.tell_signing_people(v_document.workspace_id, array[coalesce(v_document.owner_id, v_document.created_by)],
      'failed', case new.kind
        when 'inkseal-scheduled-send' then 'It could not be sent at its time'
        when 'inkseal-next-signer' then 'The next signer could not be written to'
        when 'inkseal-seal' then 'The signed file could not be made'
        when 'inkseal-copy' then format('%s got no copy of the signed file', coalesce(new.payload ->> 'email', 'Someone'))
        when 'inkseal-reminders' then 'Its signers could not be reminded'
        when 'inkseal-integration' then 'A connected service could not be told'
        else 'Something that runs by itself has failed' end, new.last_error, v_document.id);
  end if;
  return null;
end $$;

create or replace function app.is_held(p_document public.inkseal_documents) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.inkseal_retention_policies h
    where h.workspace_id = p_document.workspace_id and h.legal_hold and h.is_active
      and (h.document_types = '{}' or p_document.document_type = any (h.document_types)))
$$;

create or replace function app.retention_reach(p_policy public.inkseal_retention_policies, p_document_id uuid default null)
returns table (id uuid, title text, status text, ended_at timestamptz, is_held boolean)
language sql stable set search_path = '' as $$
  select d.id, d.title, d.status, e.ended_at, app.is_held(d)
  from public.inkseal_documents d, lateral (select app.ended_at(d) as ended_at offset 0) e
  where d.workspace_id = p_policy.workspace_id and not p_policy.legal_hold
    and (p_document_id is null or d.id = p_document_id)
    and d.status in ('completed', 'voided', 'expired', 'declined')
    and (p_policy.document_types = '{}' or d.document_type = any (p_policy.document_types))
    and e.ended_at <= now() - interval '1 day' * p_policy.retention_days
    and not exists (select from public.inkseal_retention_events done where done.policy_id = p_policy.id
      and done.document_id = d.id and done.outcome in ('archived', 'deleted', 'anonymized'))
  order by 4, 1
$$;

create or replace function app.enter_ceremony(
  p_entry jsonb, out signer public.inkseal_signers, out document public.inkseal_documents,
  out proof jsonb, out missing text[]
) language plpgsql security definer set search_path = '' as $$
declare
  v_link jsonb;
  v_session public.inkseal_in_person_sessions;
  v_can_mail boolean := coalesce((p_entry ->> 'can_mail')::boolean, false);
  v_signer_id uuid;
begin
  missing := '{}';
  if p_entry ? 'token' then
    v_link := public.find_outside_link('sign', p_entry ->> 'token');
    v_signer_id := (v_link ->> 'signer_id')::uuid;
    proof := jsonb_build_object('way', v_link -> 'way');
    if v_link ->> 'way' = 'hand' then
      proof := proof || jsonb_build_object('handed_by', (
        select coalesce(display_name, email) from public.profiles where user_id = (v_link ->> 'handed_by')::uuid));
    end if;
  elsif p_entry ? 'in_person' then
    select * into v_session from public.inkseal_in_person_sessions
    where id = (p_entry ->> 'in_person')::uuid and status = 'active'
      -- The device is that of whoever began the session.
      and initiated_by = (p_entry ->> 'user_id')::uuid;
    v_signer_id := (v_session.signers -> v_session.current_signer_index ->> 'id')::uuid;
    proof := jsonb_build_object('way', 'in_person', 'handed_by', (
      select coalesce(display_name, email) from public.profiles where user_id = (p_entry ->> 'user_id')::uuid));
  else
    -- Without a mail server nobody's address is confirmed, so only members come in then, and the
    -- certificate says so.
    select s.id, jsonb_build_object('way', 'account', 'is_confirmed', u.email_confirmed_at > u.created_at + interval '1 second')
    into v_signer_id, proof
    from public.inkseal_signers s
    join public.inkseal_documents d on d.id = s.document_id
    join auth.users u on lower(u.email) = lower(trim(s.email))
    where s.document_id = (p_entry ->> 'document_id')::uuid and u.id = (p_entry ->> 'user_id')::uuid
      and (u.email_confirmed_at > u.created_at + interval '1 second' or exists (
        select from public.workspace_members m where m.workspace_id = d.workspace_id and m.user_id = u.id))
    order by s.status <> 'pending', s.order_position limit 1;
  end if;
  select * into signer from public.inkseal_signers where id = v_signer_id;
  if signer.id is null then
    raise exception '%', case when p_entry ? 'token' then 'This link doesn’t work. Ask whoever sent it for a new one.'
      when p_entry ? 'in_person' then 'This session has ended.'
      else 'You are not among the signers of this agreement.' end using errcode = 'PT404', detail = 'not_found';
  end if;
  select * into document from public.inkseal_documents where id = signer.document_id;

  -- The codes that the sender asks for hold whichever way someone comes in. Only a confirmed account has shown
  -- already whose mailbox it is.
  if signer.auth_method = 'email_code' and proof -> 'is_confirmed' is distinct from 'true'
    or v_link ->> 'way' = 'hand' and v_can_mail then
    missing := missing || 'email_code'::text;
  end if;
  if signer.auth_method = 'access_code' then missing := missing || 'access_code'::text; end if;
  if exists (
    select from public.outside_sessions s join public.inkseal_links l on l.id = s.link_id
    where s.digest = p_entry ->> 'session' and s.expires_at > now() and l.signer_id = signer.id
      and (not p_entry ? 'token' or l.id = (v_link ->> 'id')::uuid)
  ) then
    proof := proof || jsonb_build_object('codes', missing);
    missing := '{}';
  end if;
end $$;

create or replace function public.inkseal_entered_link(p_entry jsonb) returns text
language sql stable security definer set search_path = '' as $$
  select l.token from app.enter_ceremony(p_entry) e join public.inkseal_links l on l.signer_id = (e.signer).id and l.way = 'mail'
$$;

select app.offer('public.inkseal_entered_link(jsonb)', 'service_role');

create or replace function app.begin_run() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_workflow public.inkseal_workflows;
begin
  update public.inkseal_workflows set runs_count = runs_count + 1, last_run_at = now()
  where id = new.workflow_id and workspace_id = new.workspace_id and is_active returning * into v_workflow;
  -- What an event sets off must never hold up the event itself, such as a signature.
  if v_workflow.id is null and new.event is not null then
    return null;
  elsif v_workflow.id is null then
    raise exception 'This workflow is switched off.' using errcode = 'PT409';
  elsif not exists (
    select from public.inkseal_documents where id = new.document_id and workspace_id = new.workspace_id
  ) then
    raise exception 'Choose an agreement to run it for.' using errcode = 'PT422';
  end if;
  new.status := 'running';
  new.steps := v_workflow.steps;
  new.step_id := null;
  new.result_id := null;
  new.tries := 0;
  new.due_at := now();
  new.started_at := now();
  new.duration_ms := null;
  perform public.schedule_work('inkseal-workflow',
    jsonb_build_object('run_id', new.id, 'document_id', new.document_id), now(), new.id::text);
  return new;
end $$;

create or replace function public.inkseal_due_run(p_run_id uuid) returns table (woken text)
language sql stable security definer set search_path = '' as $$
  select case when s.status = 'pending' then 'time' when s.waits_for is null then null
    when s.status = 'completed' then 'happened' when s.status = 'failed' then 'refused' end
  from public.inkseal_workflow_runs r left join public.inkseal_workflow_step_results s on s.id = r.result_id
  where r.id = p_run_id and r.status = 'running' and r.due_at <= now()
$$;

select app.offer('public.inkseal_due_run(uuid)', 'service_role');

create or replace function public.inkseal_begin_step(p_run_id uuid, p_type text, p_label text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_run public.inkseal_workflow_runs;
begin
  select * into v_run from public.inkseal_workflow_runs where id = p_run_id and status = 'running' for update;
  if v_run.id is null or v_run.result_id is not null then return; end if;
  with begun as (
    insert into public.inkseal_workflow_step_results (workspace_id, run_id, position, step_type, step_label, status)
    select v_run.workspace_id, p_run_id, count(*), p_type, p_label, 'running'
    from public.inkseal_workflow_step_results where run_id = p_run_id
    returning id)
  update public.inkseal_workflow_runs set result_id = begun.id from begun where inkseal_workflow_runs.id = p_run_id;
end $$;

select app.offer('public.inkseal_begin_step(uuid,text,text)', 'service_role');

create or replace function public.inkseal_settle_step(p_run_id uuid, p_stood_at text, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.inkseal_workflow_runs;
  v_result public.inkseal_workflow_step_results;
  v_state text := p_move ->> 'state';
  v_goes_on boolean := v_state in ('completed', 'failed');
begin
  select * into v_run from public.inkseal_workflow_runs
  where id = p_run_id and status = 'running' and coalesce(step_id, '') = p_stood_at for update;
  if v_run.id is null then return; end if;

  update public.inkseal_workflow_step_results set
    status = case v_state when 'paused' then 'pending' when 'retrying' then 'running' else v_state end,
    output = coalesce(p_move ->> 'output', case when v_state = 'retrying' then 'Is tried again by itself' end,
      case when output <> 'Is tried again by itself' then output end),
    error = nullif(p_move ->> 'failure', ''),
    branch_taken = p_move ->> 'branch',
    waits_for = coalesce(p_move ->> 'waits_for', waits_for),
    approver_id = coalesce((p_move ->> 'approver_id')::uuid, approver_id),
    duration_ms = least(extract(epoch from clock_timestamp() - created_at) * 1000, 2147483647)
  where id = v_run.result_id returning * into v_result;
  insert into public.inkseal_workflow_step_results (workspace_id, run_id, position, step_type, step_label, status)
  select v_run.workspace_id, p_run_id, v_result.position + n, s ->> 'type', s ->> 'label', 'skipped'
  from jsonb_array_elements(p_move -> 'passed') with ordinality p (s, n);

  update public.inkseal_workflow_runs set
    steps = coalesce(p_move -> 'steps', steps),
    step_id = coalesce(p_move ->> 'next', step_id),
    result_id = case when not v_goes_on then result_id end,
    tries = case when v_state = 'retrying' then tries + 1 else 0 end,
    due_at = case when v_goes_on then now() else (p_move ->> 'due_at')::timestamptz end,
    status = coalesce(p_move ->> 'end', 'running'),
    duration_ms = case when p_move ? 'end' then extract(epoch from now() - started_at) * 1000 end
  where id = p_run_id returning * into v_run;

  if v_run.status = 'failed' then
    perform app.tell_of_run(v_run, coalesce(v_result.step_label || ': ', '')
      || coalesce(nullif(p_move ->> 'failure', ''), v_result.output, 'It did not work.'));
  elsif v_run.status = 'running' and v_run.due_at > now() then
    perform app.wake_run(v_run);
  end if;
end $$;

select app.offer('public.inkseal_settle_step(uuid,text,jsonb)', 'service_role');

create or replace function app.tell_of_run(p_run public.inkseal_workflow_runs, p_reason text) returns void
language sql set search_path = '' as $$
  select app.tell_signing_people(p_run.workspace_id, array[coalesce(d.owner_id, d.created_by), w.created_by],
    'failed', format('The workflow “%s” has stopped', w.name), p_reason, d.id)
  from public.inkseal_workflows w left join public.inkseal_documents d on d.id = p_run.document_id
  where w.id = p_run.workflow_id
$$;

create or replace function app.wake_run(p_run public.inkseal_workflow_runs) returns void
language sql set search_path = '' as $$
  select public.schedule_work('inkseal-workflow',
    jsonb_build_object('run_id', p_run.id, 'document_id', p_run.document_id),
    p_run.due_at, format('%s %s %s', p_run.id, p_run.step_id, p_run.due_at))
$$;

create or replace function app.wake_paused_run(p_run_id uuid) returns void
language plpgsql set search_path = '' as $$
declare v_run public.inkseal_workflow_runs;
begin
  update public.inkseal_workflow_runs set due_at = now() where id = p_run_id and status = 'running' returning * into v_run;
  if v_run.id is not null then perform app.wake_run(v_run); end if;
end $$;

create or replace function public.inkseal_decide_step(p_id uuid, p_is_approved boolean, p_note text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_result public.inkseal_workflow_step_results;
begin
  update public.inkseal_workflow_step_results r set
    status = case when p_is_approved then 'completed' else 'failed' end,
    decided_by = auth.uid(),
    output = case when p_is_approved then 'Approved by ' else 'Refused by ' end
      || coalesce((select coalesce(display_name, email) from public.profiles where user_id = auth.uid()), 'someone')
      || coalesce(': ' || nullif(trim(left(p_note, 500)), ''), '')
  where id = p_id and status = 'pending' and waits_for = 'approval'
    and workspace_id = any (app.my_agreement_workspaces())
    and (approver_id = auth.uid() or app.stands_in(approver_id, (select document_id from public.inkseal_workflow_runs where id = r.run_id)))
  returning * into v_result;
  if v_result.id is null then
    raise exception 'This is not yours to decide, or it is decided already.' using errcode = '42501';
  end if;
  perform app.wake_paused_run(v_result.run_id);
end $$;

select app.offer('public.inkseal_decide_step(uuid,boolean,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger tell_of_given_up after update of status on public.due_work
  for each row when (new.status = 'failed' and old.status <> 'failed' and new.kind like 'inkseal-%')
  execute function app.tell_of_given_up();
create trigger tell_of_delivery after update of status on public.webhook_deliveries
  for each row when (new.status = 'failed' and old.status <> 'failed' and new.app = 'inkseal')
  execute function app.tell_of_delivery();

-- ---------------------------------------------------------------- what was sent is its sender's

do $$
declare v_table text;
begin
  foreach v_table in array array['signers', 'fields', 'watermarks', 'reminder_schedules'] loop
    execute format('create trigger guard_sent before insert or update or delete on public.inkseal_%s
      for each row when (current_user = ''authenticated'') execute function app.guard_sent()', v_table);
  end loop;
end $$;
