-- What a run knows of its event may be for few eyes: the new value of a contract about somebody's work.
select app.hide_columns('public.rule_runs', 'details');

-- Once an agreement is deleted, nothing but this says that its title was for few.
alter table public.inkseal_retention_events add column is_personal boolean not null default false;
update public.inkseal_retention_events e set is_personal = true from public.inkseal_documents d where d.id = e.document_id and d.is_personal;
create policy personal_gone on public.inkseal_retention_events as restrictive for select to authenticated
  using (not is_personal or workspace_id = any ((select app.my_pay_workspaces('payroll.view'))::uuid[]));

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.told_value(jsonb);

create or replace function app.changes(p_old anyelement, p_new anyelement, variadic p_columns text[]) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('changes', coalesce(jsonb_object_agg(name, jsonb_build_object(
    'from', app.told_value(was -> name, workspace_id), 'to', app.told_value(is_now -> name, workspace_id))), '{}'))
  from (select to_jsonb(p_old) as was, to_jsonb(p_new) as is_now) r,
    app.as_id(is_now ->> 'workspace_id') workspace_id, unnest(p_columns) name
  where was -> name is distinct from is_now -> name
$$;

create or replace function app.told_value(p_value jsonb, p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select case when jsonb_typeof(p_value) <> 'string' then p_value
    else coalesce((
      select to_jsonb(app.person_label(user_id)) from (
        select workspace_id, user_id from public.workspace_members union all select workspace_id, user_id from public.former_colleagues) p
      where workspace_id = p_workspace_id and user_id = app.as_id(p_value #>> '{}') limit 1), to_jsonb(left(p_value #>> '{}', 500))) end
$$;

create or replace function app.filled(p_text text, p_values jsonb) returns text language sql stable set search_path = '' as $$
  select coalesce(string_agg(part || case when name is null then '' else left(app.json_words(p_values -> name[1]), 500) end, '' order by n), '')
  from regexp_split_to_table(p_text, '\{\{\s*[\w.]+\s*\}\}') with ordinality s (part, n)
  left join regexp_matches(p_text, '\{\{\s*([\w.]+)\s*\}\}', 'g') with ordinality m (name, n) using (n)
$$;

create or replace function public.inkseal_figures(p_workspace_id uuid, p_from timestamptz, p_to timestamptz) returns jsonb
language sql stable security definer set search_path = '' as $$
  with documents as materialized (
    select d.*, app.ended_at(d) as ended_at,
      d.created_at >= p_from and d.created_at < p_to as is_made,
      coalesce(d.sent_at >= p_from and d.sent_at < p_to, false) as is_sent
    from public.inkseal_documents d
    where workspace_id = p_workspace_id and (auth.role() = 'service_role' or workspace_id = any (app.my_agreement_workspaces()))
  ), counted as (
    select * from documents where case
      when status = 'draft' then is_made
      when ended_at is not null then ended_at >= p_from and ended_at < p_to
      else case when sent_at is null then is_made else is_sent end end
  ), completed as (
    select * from counted where status = 'completed'
  ), signers as materialized (
    select s.id, s.name, lower(trim(s.email)) as email, s.viewed_at, s.signed_at, s.document_id, d.is_personal,
      s.status in ('signed', 'completed') as is_done,
      num_nonnulls(s.viewed_at, s.consented_at, s.signed_at, s.declined_at) > 0 as has_opened,
      num_nonnulls(s.consented_at, s.signed_at) > 0 as has_agreed,
      -- In sequence, people wait for those before them: their own time begins with their letter.
      coalesce(s.asked_at, d.sent_at) as asked_at, d.is_sent,
      d.signing_order is distinct from 'sequential' or s.asked_at is not null or s.order_position <= coalesce(
        min(s.order_position) filter (where s.status not in ('signed', 'completed')) over (partition by s.document_id),
        s.order_position) as was_asked,
      coalesce(s.signed_at >= p_from and s.signed_at < p_to, false) as has_signed_now
    from public.inkseal_signers s join documents d on d.id = s.document_id
    where s.role <> 'cc' and d.status <> 'draft'
  ), people as (
    select email, min(name) as name, count(distinct document_id) as agreements, count(*) filter (where has_signed_now) as signed
    from signers where email <> '' and (is_sent or has_signed_now)
      -- A report goes out to whoever gets it, and who was made an offer is nobody else's business.
      and not (is_personal and (auth.role() = 'service_role' or document_id = any ((select app.my_closed_agreements())::uuid[]))) group by email
  ), events as materialized (
    select e.action, e.metadata, e.geolocation #>> '{}' as place
    from public.inkseal_audit_trail e join documents d on d.id = e.document_id
    where e.created_at >= p_from and e.created_at < p_to
  )
  select jsonb_build_object(
    'made', (select count(*) from documents where is_made),
    'sent', (select count(*) from documents where is_sent),
    'sent_completed', (select count(*) from documents where is_sent and status = 'completed'),
    'statuses', (select coalesce(jsonb_object_agg(status, count), '{}') from (
      select status, count(*) from counted group by status) t),
    'types', (select coalesce(jsonb_object_agg(document_type, count), '{}') from (
      select coalesce(nullif(document_type, ''), 'other') as document_type, count(*) from documents where is_made group by 1) t),
    'signed_pdfs', (select count(*) from completed where signed_file_url is not null),
    'turnaround_days', (select avg(extract(epoch from completed_at - created_at)) / 86400 from completed),
    'signers', (select jsonb_build_object(
      'asked', count(*) filter (where was_asked), 'opened', count(*) filter (where has_opened), 'agreed', count(*) filter (where has_agreed),
      'signed', count(*) filter (where is_done),
      'reminders', (select count(*) from events where action = 'reminder_sent')) from signers where is_sent),
    'people', (select count(*) from people),
    'repeat_people', (select count(*) from people where agreements > 1),
    'top_people', (select coalesce(jsonb_agg(to_jsonb(t)), '[]') from (
      select name, email, agreements, signed from people order by signed desc, agreements desc, email limit 10) t),
    -- Where the time goes, in days: being prepared, waiting to be opened, waiting for the signature.
    'steps', jsonb_build_object(
      'prepare', (select avg(extract(epoch from sent_at - created_at)) / 86400 from documents where is_sent),
      'open', (select avg(extract(epoch from greatest(viewed_at - asked_at, interval '0'))) / 86400 from signers
        where viewed_at >= p_from and viewed_at < p_to),
      'sign', (select avg(extract(epoch from signed_at - coalesce(viewed_at, asked_at))) / 86400 from signers
        where has_signed_now)),
    'first_action_days', (select avg(extract(epoch from greatest(first - sent_at, interval '0'))) / 86400 from (
      select d.sent_at, min(coalesce(s.viewed_at, s.signed_at)) as first
      from documents d join signers s on s.document_id = d.id where d.is_sent group by d.id, d.sent_at) t
      where first is not null),
    'response_hours', (select coalesce(jsonb_object_agg(bucket, count), '{}') from (
      select width_bucket(extract(epoch from signed_at - asked_at) / 3600, array[0, 1, 24, 72, 168]::numeric[]) as bucket, count(*)
      from signers where has_signed_now and asked_at is not null group by 1) t),
    'events', (select count(*) from events),
    'actions', (select coalesce(jsonb_object_agg(action, count), '{}') from (
      select action, count(*) from events group by action) t),
    'identity_checks', (select count(*) from events where action in ('signed', 'signed_in_person')
      and jsonb_array_length(app.list(metadata #> '{identity,codes}')) > 0),
    'places', (select coalesce(jsonb_object_agg(place, count), '{}') from (
      select coalesce(nullif(place, ''), 'Unknown') as place, count(*) from events group by 1) t))
$$;

select app.offer('public.inkseal_figures(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

create or replace function public.inkseal_retain(p_policy_id uuid, p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_policy public.inkseal_retention_policies;
  v_document public.inkseal_documents;
  v_files text[] := '{}';
begin
  select * into v_policy from public.inkseal_retention_policies where id = p_policy_id and is_active for share;
  select * into v_document from public.inkseal_documents where id = p_document_id for update;
  if v_policy.id is null or not exists (
    select from app.retention_reach(v_policy, p_document_id) r where not r.is_held) then return; end if;

  if v_policy.action = 'archive' then
    perform public.inkseal_archive(p_document_id);
  else
    select coalesce(array_agg(distinct path), '{}') into v_files from (
      select path from public.inkseal_file_digests where document_id = p_document_id
      union select split_part(split_part(file, '/inkseal-documents/', 2), '?', 1)
        from unnest(array[v_document.file_url, v_document.signed_file_url] || array(
          select file_url from public.inkseal_document_versions where document_id = p_document_id)) file) f
    -- Others may have been made from the same file.
    where path <> '' and not exists (
      select from public.inkseal_documents o where o.id <> p_document_id and o.workspace_id = v_document.workspace_id
        and (strpos(o.file_url, path) > 0 or strpos(o.signed_file_url, path) > 0))
      and not exists (select from public.inkseal_templates t
        where t.workspace_id = v_document.workspace_id and strpos(t.file_url, path) > 0)
      and path like v_document.workspace_id || '/%';
    if v_policy.action = 'delete' then
      delete from public.inkseal_documents where id = p_document_id;
    else
      update public.inkseal_signers set name = 'Signer ' || (order_position + 1), email = '', decline_reason = null,
        mail_error = null, stands_in_for = null
      where document_id = p_document_id;
      -- What ran by itself wrote to people, too, and keeps whom.
      update public.inkseal_workflow_step_results set output = null, error = null
      where run_id in (select id from public.inkseal_workflow_runs where document_id = p_document_id);
      update public.inkseal_workflow_runs set steps = '[]' where document_id = p_document_id and status <> 'running';
      update public.webhook_deliveries set payload = jsonb_build_object('agreement', jsonb_build_object('id', p_document_id)), error = null
      where app = 'inkseal' and workspace_id = v_document.workspace_id and payload #>> '{agreement,id}' = p_document_id::text;
      update public.due_work set payload = payload - '{email,signer}'::text[], last_error = null
      where payload ->> 'document_id' = p_document_id::text and status in ('done', 'failed');
      update public.inkseal_fields set value = null, default_value = null where document_id = p_document_id;
      delete from public.inkseal_signatures where document_id = p_document_id;
      delete from public.inkseal_signer_events where document_id = p_document_id;
      delete from public.inkseal_comments where document_id = p_document_id;
      delete from public.inkseal_annotations where document_id = p_document_id;
      delete from public.inkseal_document_versions where document_id = p_document_id;
      delete from public.inkseal_notifications where document_id = p_document_id;
      delete from public.inkseal_in_person_sessions where document_id = p_document_id;
      delete from public.inkseal_links where document_id = p_document_id;
      update public.inkseal_audit_trail set ip_address = null, user_agent = null, geolocation = null, metadata = '{}'
      where document_id = p_document_id;
      update public.inkseal_bulk_recipients set name = '', email = '', custom_fields = '{}' where document_id = p_document_id;
      update public.inkseal_documents set title = 'Anonymized agreement', description = null, message = null,
        file_url = null, signed_file_url = null, file_name = null, custom_fields = null where id = p_document_id;
    end if;
  end if;
  insert into public.inkseal_retention_events (workspace_id, policy_id, document_id, is_personal, document_title, outcome)
  values (v_policy.workspace_id, p_policy_id, p_document_id, v_document.is_personal,
    case when v_policy.action = 'anonymize' then 'Anonymized agreement' else v_document.title end,
    case v_policy.action when 'archive' then 'archived' when 'delete' then 'deleted' else 'anonymized' end)
  on conflict do nothing;
  if v_files <> '{}' then
    perform public.schedule_work('inkseal-remove-files', jsonb_build_object('paths', v_files));
  end if;
end $$;

select app.offer('public.inkseal_retain(uuid,uuid)', 'service_role');

create or replace function app.is_open_to(p_user_id uuid, p_agreement_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_claims constant text := current_setting('request.jwt.claims', true);
  v_is_open boolean;
begin
  if not exists (select from public.inkseal_documents where id = p_agreement_id and is_personal) then return true; end if;
  perform set_config('request.jwt.claims', jsonb_build_object('sub', p_user_id, 'role', 'authenticated')::text, true);
  v_is_open := p_user_id is not null and exists (
    select from public.inkseal_documents where id = p_agreement_id and workspace_id = any (app.my_workspaces()) and id <> all (app.my_closed_agreements()));
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
  return v_is_open;
end $$;

create or replace function public.inkseal_audit_log(
  p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null,
  p_document_id uuid default null, p_after bigint default 0
) returns table (
  number bigint, id uuid, at text, document_id uuid, document_title text, action text, signer_id uuid,
  signer_name text, signer_email text, ip_address text, user_agent text, geolocation text, metadata text,
  details_hash text, previous_hash text, event_hash text, is_deleted boolean, is_anonymized boolean, actor text
) language sql stable set search_path = '' as $$
  select s.number, s.entry_id, app.utc_text(coalesce(e.created_at, s.created_at)), s.document_id, d.title,
    coalesce(e.action, s.action), s.signer_id,
    g.name, g.email, e.ip_address, e.user_agent, e.geolocation::text, coalesce(e.metadata::text, '{}'),
    s.details_hash, s.previous_hash, s.event_hash, e.id is null,
    -- Only a retention rule takes details away by right.
    s.document_id in (select r.document_id from public.inkseal_retention_events r
      where r.workspace_id = p_workspace_id and r.outcome = 'anonymized' and r.document_id is not null),
    app.audit_actor(coalesce(e.action, s.action), e.metadata, d.created_by, g.name, g.email)
  from public.inkseal_audit_seals s
  join public.inkseal_documents d on d.id = s.document_id
  left join public.inkseal_audit_trail e on e.id = s.entry_id
  cross join lateral app.signer_then(s.signer_id, coalesce(e.metadata, '{}'), coalesce(e.created_at, s.created_at)) g
  where d.workspace_id = p_workspace_id and s.number > p_after
    -- The backend asks for reports, whose readers may not see these.
    and not (d.is_personal and auth.role() = 'service_role')
    and (p_document_id is null or s.document_id = p_document_id)
    and (p_from is null or s.created_at >= p_from) and (p_to is null or s.created_at < p_to)
  order by s.number limit 1000
$$;

select app.offer('public.inkseal_audit_log(uuid,timestamp with time zone,timestamp with time zone,uuid,bigint)', 'authenticated');

create or replace function app.begin_run() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_workflow public.inkseal_workflows;
begin
  update public.inkseal_workflows set runs_count = runs_count + 1, last_run_at = now()
  where id = new.workflow_id and workspace_id = new.workspace_id and is_active
    -- It could ask its writer for approval, or mail them a copy.
    and (new.event is null or app.is_open_to(written_by, new.document_id)) returning * into v_workflow;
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
  new.answered_by := case when new.event is null then auth.uid() else v_workflow.written_by end;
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

create or replace function app.workstep_note(p_ids uuid[], p_field text, p_was jsonb, p_now jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id constant uuid := (select workspace_id from public.workstep_tasks where id = p_ids[1]);
  v_change constant jsonb := case p_field
    when 'description' then '{}'
    when 'section_id' then jsonb_build_object('from', (select name from public.workstep_sections where id::text = p_was #>> '{}'),
      'to', (select name from public.workstep_sections where id::text = p_now #>> '{}'))
    else jsonb_build_object('from', app.told_value(p_was, v_workspace_id), 'to', app.told_value(p_now, v_workspace_id)) end;
begin
  if p_field = 'is_deleted' then
    if p_now = 'true' then
      perform app.happened(array_agg(t order by position, id), 'task_deleted') from public.workstep_tasks t where id = any (p_ids) group by workspace_id;
    end if;
    return;
  end if;
  perform app.happened(array_agg(t order by position, id),
    case when p_field = 'status' and p_now = '"done"' then 'task_completed' when p_field = 'assignee_id' then 'assignee_changed'
      when p_field in ('status', 'priority') then p_field || '_changed' else 'task_updated' end,
    '{}', jsonb_build_object('changes', jsonb_build_object(p_field, v_change)))
  from public.workstep_tasks t
  -- Whoever goes on writing in the description saves it at each pause.
  where id = any (p_ids) and not (p_field = 'description' and exists (
    select from public.history h where h.record_id = t.id and details #> '{changes,description}' is not null
      and actor_id = auth.uid() and h.created_at > now() - interval '10 minutes'))
  group by workspace_id;
end $$;
set check_function_bodies = on;
-- End of the functions.
