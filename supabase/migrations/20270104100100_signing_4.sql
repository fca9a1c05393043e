alter table public.inkseal_signers
  -- Whose signature this is while they are away: "delegation_id", "name" and "email".
  add column stands_in_for jsonb;
grant select (stands_in_for) on public.inkseal_signers to authenticated;

alter table public.inkseal_workflow_step_results
  -- What an approver is asked.
  add column question text;

-- Workflows know a template by its id, so that it can be renamed.
do $$
declare v_table text;
begin
  foreach v_table in array array['inkseal_workflows', 'inkseal_workflow_runs'] loop
    execute format($sql$
      update public.%I w set steps = (
        select jsonb_agg(case when step ->> 'type' <> 'create_document' then step else
          jsonb_set(step, '{config,template}', to_jsonb(coalesce((
            select id::text from public.inkseal_templates t
            where t.workspace_id = w.workspace_id and t.name = step #>> '{config,template}'
            order by updated_at desc limit 1), step #>> '{config,template}', ''))) end order by n)
        from jsonb_array_elements(steps) with ordinality s (step, n))
      where steps @> '[{"type": "create_document"}]'$sql$, v_table);
  end loop;
end $$;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inkseal_my_approvals(uuid);

create or replace function public.inkseal_my_approvals(p_workspace_id uuid) returns table (
  id uuid, step_label text, document_id uuid, document_title text, workflow_name text, asked_at timestamptz, stands_in_for text,
  question text
) language sql stable security definer set search_path = '' as $$
  select s.id, s.step_label, d.id, d.title, w.name, s.created_at,
    case when s.approver_id <> auth.uid() then (select coalesce(display_name, email) from public.profiles where user_id = s.approver_id) end,
    s.question
  from public.inkseal_workflow_step_results s
  join public.inkseal_workflow_runs r on r.id = s.run_id and r.status = 'running'
  join public.inkseal_workflows w on w.id = r.workflow_id
  join public.inkseal_documents d on d.id = r.document_id
  where s.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
    and s.status = 'pending' and s.waits_for = 'approval'
    and (s.approver_id = auth.uid() or app.stands_in(s.approver_id, d.id))
  order by s.created_at
$$;

select app.offer('public.inkseal_my_approvals(uuid)', 'authenticated');

create or replace function app.guard_delegation() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_rule jsonb;
begin
  new.delegate_email := lower(trim(new.delegate_email));
  if new.status = 'revoked' then
    -- What was handed over comes back.
    perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id), now(), format('%s revoked', new.id));
    return new;
  end if;
  if tg_op = 'UPDATE' and old.status in ('revoked', 'expired') then
    raise exception 'This delegation has ended. Make a new one.' using errcode = 'PT409';
  elsif new.delegate_email !~ '^\S+@\S+$' then
    raise exception 'Enter the e-mail address of whoever stands in.' using errcode = 'PT422';
  elsif new.delegate_email = (select lower(email) from auth.users where id = new.delegator_id) then
    raise exception 'Choose someone other than yourself.' using errcode = 'PT422';
  elsif not app.has_proven_address() then
    raise exception 'Confirm your own e-mail address first: only then is it certain whose signature is handed over.' using errcode = 'PT422';
  end if;
  for v_rule in select rule from public.inkseal_delegation_policies where workspace_id = new.workspace_id and is_active loop
    if v_rule ->> 'kind' = 'members_only' and not exists (
      select from public.workspace_members m join auth.users u on u.id = m.user_id
      where m.workspace_id = new.workspace_id and lower(u.email) = new.delegate_email) then
      raise exception 'Here only members of the workspace may stand in.' using errcode = 'PT422';
    elsif v_rule ->> 'kind' = 'most_days' and coalesce(new.ends_on - new.starts_on >= (v_rule ->> 'days')::integer, true) then
      raise exception 'Here a delegation ends after at most % days.', v_rule ->> 'days' using errcode = 'PT422';
    elsif v_rule ->> 'kind' = 'reason' and coalesce(trim(new.reason), '') = '' then
      raise exception 'Here a delegation needs a reason.' using errcode = 'PT422';
    end if;
  end loop;
  new.status := case when new.ends_on < current_date then 'expired' when new.starts_on > current_date then 'pending' else 'active' end;
  perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id),
    greatest(now(), new.starts_on::timestamptz), format('%s %s', new.id, clock_timestamp()));
  if new.ends_on is not null then
    perform public.schedule_work('inkseal-delegation', jsonb_build_object('delegation_id', new.id),
      new.ends_on::timestamptz + interval '1 day', format('%s until %s', new.id, new.ends_on));
  end if;
  return new;
end $$;

create or replace function public.inkseal_follow_delegation(p_id uuid) returns setof uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.inkseal_delegations;
  v_signer record;
begin
  select * into v from public.inkseal_delegations where id = p_id for update;
  if v.status in ('active', 'pending') then
    update public.inkseal_delegations set
      status = case when ends_on < current_date then 'expired' when starts_on > current_date then 'pending' else 'active' end
    where id = p_id returning * into v;
  end if;
  if v.status in ('expired', 'revoked') then
    for v_signer in
      select s.id, s.document_id, s.name, s.stands_in_for from public.inkseal_signers s
      join public.inkseal_documents d on d.id = s.document_id
      where s.stands_in_for ->> 'delegation_id' = p_id::text and s.status = 'pending' and d.status in ('draft', 'sent', 'pending', 'in_progress')
    loop
      update public.inkseal_signers set name = v_signer.stands_in_for ->> 'name', email = v_signer.stands_in_for ->> 'email', stands_in_for = null
      where id = v_signer.id;
      perform app.note_agreement(v_signer.document_id, v_signer.id, 'delegation_ended', '{}',
        jsonb_build_object('from', v_signer.name, 'to', v_signer.stands_in_for ->> 'name'));
      return next v_signer.document_id;
    end loop;
  end if;
  return query select d.id from public.inkseal_documents d
    where app.covers(v, d) and d.status in ('pending', 'in_progress') and exists (
      select from public.inkseal_signers s join auth.users u on lower(u.email) = lower(trim(s.email))
      where s.document_id = d.id and s.status = 'pending' and u.id = v.delegator_id);
end $$;

select app.offer('public.inkseal_follow_delegation(uuid)', 'service_role');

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
  insert into public.inkseal_retention_events (workspace_id, policy_id, document_id, document_title, outcome)
  values (v_policy.workspace_id, p_policy_id, p_document_id,
    case when v_policy.action = 'anonymize' then 'Anonymized agreement' else v_document.title end,
    case v_policy.action when 'archive' then 'archived' when 'delete' then 'deleted' else 'anonymized' end)
  on conflict do nothing;
  if v_files <> '{}' then
    perform public.schedule_work('inkseal-remove-files', jsonb_build_object('paths', v_files));
  end if;
end $$;

select app.offer('public.inkseal_retain(uuid,uuid)', 'service_role');

create or replace function app.guard_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  select * into v_document from public.inkseal_documents where id = coalesce(new.document_id, old.document_id);
  if v_document.status in ('completed', 'declined', 'voided') then
    raise exception 'This agreement is closed: its signers stay.' using errcode = '42501';
  end if;
  if tg_op = 'DELETE' then return old; end if;
  if tg_op = 'INSERT' then
    new.signing_token := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
    if new.status <> 'pending' or num_nonnulls(new.signed_at, new.consented_at, new.viewed_at, new.notified_at, new.asked_at, new.declined_at) > 0 then
      raise exception 'Only signing makes someone a signer who has signed.' using errcode = '42501';
    end if;
  elsif (new.status, new.signed_at, new.signing_token, new.document_id, new.consented_at, new.viewed_at,
      new.notified_at, new.asked_at, new.declined_at, new.decline_reason, new.stands_in_for)
      is distinct from (old.status, old.signed_at, old.signing_token, old.document_id, old.consented_at, old.viewed_at,
      old.notified_at, old.asked_at, old.declined_at, old.decline_reason, old.stands_in_for)
    or old.signed_at is not null and (new.name, new.email, new.role, new.order_position, new.auth_method)
      is distinct from (old.name, old.email, old.role, old.order_position, old.auth_method) then
    raise exception 'Only signing changes what a signer has signed.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.inkseal_delegate_signers(p_document_id uuid) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count integer := 0;
begin
  for v in
    select s.id, s.name, s.email, d as document, g.id as delegation_id, g.delegate_name, g.delegate_email, g.delegator_id
    from public.inkseal_documents d
    join public.inkseal_signers s on s.document_id = d.id and s.status = 'pending' and s.role <> 'cc'
    join auth.users u on lower(u.email) = lower(trim(s.email)) and u.email_confirmed_at > u.created_at + interval '1 second'
    join lateral (
      select * from public.inkseal_delegations g where g.delegator_id = u.id and app.covers(g, d)
      order by g.created_at desc limit 1) g on true
    where d.id = p_document_id and d.status in ('draft', 'sent', 'pending', 'in_progress')
      and exists (select from public.workspace_members m where m.workspace_id = d.workspace_id and m.user_id = u.id)
      and not exists (select from public.inkseal_signers o
        where o.document_id = d.id and lower(trim(o.email)) = lower(g.delegate_email))
    order by s.order_position
  loop
    -- Two who are away may have chosen the same person.
    continue when exists (select from public.inkseal_signers
      where document_id = p_document_id and lower(trim(email)) = lower(v.delegate_email));
    update public.inkseal_signers set name = v.delegate_name, email = lower(trim(v.delegate_email)),
      stands_in_for = jsonb_build_object('delegation_id', v.delegation_id, 'name', v.name, 'email', v.email)
    where id = v.id;
    perform app.tell_owner(v.document, 'info', format('%s signs in place of %s', v.delegate_name, v.name));
    perform app.note_agreement(p_document_id, v.id, 'delegated', '{}', jsonb_build_object(
      'user_id', v.delegator_id, 'from', v.name, 'from_email', v.email, 'to', v.delegate_name, 'to_email', v.delegate_email));
    v_count := v_count + 1;
  end loop;
  return v_count;
end $$;

select app.offer('public.inkseal_delegate_signers(uuid)', 'service_role');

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
    question = coalesce(p_move ->> 'question', question),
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
set check_function_bodies = on;
-- End of the functions.
