-- A workflow does to an agreement what whoever answers for it may do.
alter table public.inkseal_workflows add column written_by uuid references auth.users on delete set null;
update public.inkseal_workflows set written_by = created_by;
select app.stamp('public.inkseal_workflows');
alter table public.inkseal_workflow_runs add column answered_by uuid references auth.users on delete set null;
update public.inkseal_workflow_runs r set answered_by = coalesce(r.created_by, w.written_by)
from public.inkseal_workflows w where w.id = r.workflow_id and r.status = 'running';
-- Events start runs by themselves, and what was decided in one stays on record.
revoke insert, delete on public.inkseal_workflow_runs from authenticated;
grant insert (workspace_id, workflow_id, document_id, status, created_by) on public.inkseal_workflow_runs to authenticated;

-- Whoever names an agreement here has it sent: only the sending itself writes them.
select app.only_read('public.inkseal_bulk_jobs');
select app.only_read('public.inkseal_bulk_recipients');
drop trigger note_event on public.sharewick_vesting_events;
-- What has moved stands in the ledger; another entry takes it back. The history is written by the changes themselves.
revoke update, delete on public.sharewick_transactions from authenticated;
select app.only_read('public.sharewick_audit_log');
-- A version is what it was when it was kept.
revoke update on public.inkseal_document_versions from authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.note_vesting_event();

create or replace function app.keep_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.author_id is distinct from auth.uid() and not exists (
    select from public.inkseal_documents where id = old.document_id and workspace_id = any (app.my_workspaces('admin'))
  ) then
    raise exception 'Only its author or an admin can delete this.' using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.is_on_its_way(p_document public.inkseal_documents) returns boolean
language sql immutable set search_path = '' as $$
  select p_document.status <> 'draft' or p_document.scheduled_send_at is not null
$$;

create or replace function app.guard_sent() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  for v_document in
    select * from public.inkseal_documents d where id in (new.document_id, old.document_id) and app.is_on_its_way(d)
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
    elsif app.is_on_its_way(old) and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    end if;
    return old;
  end if;
  if (app.is_on_its_way(old) or app.is_on_its_way(new)) and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
  end if;
  if new.document_type <> old.document_type and app.is_held(old) and not app.is_held(new) then
    raise exception '“%” is under a legal hold and keeps its type.', old.title using errcode = '42501';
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
  -- More time opens an expired agreement again.
  if old.status = 'expired' and new.status = 'expired' and new.expires_at is distinct from old.expires_at
    and coalesce(new.expires_at > now(), true) then
    new.status := case when v_is_signed then 'in_progress' else 'pending' end;
  end if;
  if v_is_signed and (new.title, new.signing_order) is distinct from (old.title, old.signing_order) then
    raise exception 'Someone has signed this agreement: it stays as it is.' using errcode = '42501';
  end if;
  return new;
end $$;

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
    if new.status <> 'pending' or num_nonnulls(new.signed_at, new.consented_at, new.viewed_at, new.notified_at, new.asked_at,
      new.declined_at, new.stands_in_for) > 0 then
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
    proof := jsonb_build_object('way', v_link -> 'way', 'is_mailed', (
      select notified_at is not null from public.inkseal_signers where id = v_signer_id));
    if v_link ->> 'way' = 'hand' then
      proof := proof || jsonb_build_object('handed_by', (
        select coalesce(display_name, email) from public.profiles where user_id = (v_link ->> 'handed_by')::uuid));
    end if;
  elsif p_entry ? 'in_person' then
    select * into v_session from public.inkseal_in_person_sessions s
    where id = (p_entry ->> 'in_person')::uuid and status = 'active'
      -- The device is that of whoever began the session, for as long as they may send agreements here.
      and initiated_by = (p_entry ->> 'user_id')::uuid and exists (
        select from public.workspace_members m
        where m.workspace_id = s.workspace_id and m.user_id = s.initiated_by and app.role_rank(m.role) >= 2);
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

create or replace function public.inkseal_write_signers(
  p_document_id uuid, p_signers jsonb, p_signing_order text default null, p_is_whole boolean default false
) returns void language plpgsql set search_path = '' as $$
begin
  perform app.require_few_fields(p_signers);
  -- Two who write at the same time follow each other, so that their orders never mix.
  perform from public.inkseal_documents where id = p_document_id for update;
  if not found then
    raise exception 'You may not change this agreement, or it no longer exists.' using errcode = '42501';
  end if;
  if p_is_whole then
    delete from public.inkseal_signers s where s.document_id = p_document_id
      and not exists (select from jsonb_array_elements(p_signers) n where (n ->> 'id')::uuid = s.id);
    if exists (
      select from public.inkseal_signers s where s.document_id = p_document_id
        and not exists (select from jsonb_array_elements(p_signers) n where (n ->> 'id')::uuid = s.id)
    ) then
      raise exception 'Someone who has signed can''t be removed.' using errcode = '42501';
    end if;
  end if;

  update public.inkseal_signers s set
    name = coalesce(n.name, s.name), email = coalesce(n.email, s.email), role = coalesce(n.role, s.role),
    auth_method = coalesce(n.auth_method, s.auth_method),
    order_position = coalesce(n.order_position, s.order_position)
  from jsonb_to_recordset(p_signers)
    n (id uuid, name text, email text, role text, auth_method text, order_position integer)
  where s.id = n.id and s.document_id = p_document_id
    and (coalesce(n.name, s.name), coalesce(n.email, s.email), coalesce(n.role, s.role),
      coalesce(n.auth_method, s.auth_method), coalesce(n.order_position, s.order_position))
      is distinct from (s.name, s.email, s.role, s.auth_method, s.order_position);

  if exists (
    select from jsonb_array_elements(p_signers) n where n ->> 'name' is null and not exists (
      select from public.inkseal_signers s where s.id = (n ->> 'id')::uuid and s.document_id = p_document_id)
  ) then
    raise exception 'The signers were changed meanwhile. Look at them again.';
  end if;
  insert into public.inkseal_signers (id, document_id, name, email, role, auth_method, order_position)
  select n.id, p_document_id, n.name, n.email, n.role, n.auth_method, n.order_position
  from jsonb_to_recordset(p_signers)
    n (id uuid, name text, email text, role text, auth_method text, order_position integer)
  where not exists (select from public.inkseal_signers s where s.id = n.id and s.document_id = p_document_id);

  update public.inkseal_documents set signing_order = p_signing_order
  where id = p_document_id and signing_order is distinct from p_signing_order and p_signing_order is not null;
end $$;

select app.offer('public.inkseal_write_signers(uuid,jsonb,text,boolean)', 'authenticated');

create or replace function app.note_workflow_writer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.written_by := case
    when tg_op = 'UPDATE' and (new.steps, new.trigger_event) is not distinct from (old.steps, old.trigger_event)
    then old.written_by else auth.uid() end;
  return new;
end $$;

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

create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and d.workspace_id = any (app.my_agreement_workspaces())
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id, was_sent = true where id = p_document_id;
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;

select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');

create or replace function app.guard_signatures() returns trigger language plpgsql set search_path = '' as $$
declare
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
  v_before jsonb := case when tg_op = 'UPDATE' then old.signers else '[]' end;
  v_asked constant jsonb := v_before;
  v_signers jsonb := '[]';
  v_signer jsonb;
  v_place int;
begin
  -- Signed where the caller is an admin, it would count where they are not.
  if tg_op = 'UPDATE' and new.company_id <> old.company_id then
    raise exception 'A consent stays with its company.' using errcode = '42501';
  end if;
  -- Each is looked for among all the others.
  if jsonb_array_length(new.signers) > 200 then
    raise exception 'A consent is signed by at most 200 people.' using errcode = '22023';
  end if;
  for v_signer in select * from jsonb_array_elements(new.signers) loop
    -- Who signs where is known to the server alone, and stays with the person who was asked.
    v_signer := (v_signer - 'signer_id') || coalesce((
      select jsonb_build_object('signer_id', value -> 'signer_id') from jsonb_array_elements(v_asked)
      where value ? 'signer_id' and value -> 'name' = v_signer -> 'name'
        and value -> 'email' is not distinct from v_signer -> 'email' limit 1), '{}');
    if v_signer ->> 'signed_at' is not null then
      select n - 1 into v_place from jsonb_array_elements(v_before) with ordinality as signer (value, n)
      where value -> 'name' = v_signer -> 'name' and value -> 'signed_at' = v_signer -> 'signed_at' limit 1;
      if found then
        v_signer := v_before -> v_place;
        -- Each counts once.
        v_before := v_before - v_place;
      elsif v_is_admin then
        v_signer := v_signer || jsonb_build_object(
          'signed_at', least((v_signer ->> 'signed_at')::timestamptz, now()), 'recorded_by', auth.uid(), 'recorded_at', now());
      else
        raise exception 'Only workspace admins can record a signature.' using errcode = '42501';
      end if;
    end if;
    v_signers := v_signers || jsonb_build_array(v_signer);
  end loop;
  if not v_is_admin and exists (select from jsonb_array_elements(v_before) where value ->> 'signed_at' is not null) then
    raise exception 'Only workspace admins can take a signature back.' using errcode = '42501';
  end if;
  new.signers := v_signers;
  return new;
end $$;

create or replace function app.consent_text(p_consent public.sharewick_board_consents) returns text
language sql immutable set search_path = '' as $$
  select string_agg(btrim(coalesce(line, ''), E' \t\r\n'), E'\n' order by n) from unnest(array[
    p_consent.title, p_consent.description, p_consent.body_markdown, p_consent.subject_type, p_consent.subject_id::text
  ]) with ordinality l (line, n)
$$;

create or replace function app.is_signed_consent(p_consent public.sharewick_board_consents) returns boolean
language sql immutable set search_path = '' as $$
  select exists (select from jsonb_array_elements(p_consent.signers) where value ->> 'signed_at' is not null)
$$;

create or replace function app.keep_signed_consent() returns trigger language plpgsql set search_path = '' as $$
begin
  if app.is_signed_consent(old) and not old.company_id = any (app.my_managed_companies()) then
    raise exception 'Directors have signed this. Only workspace admins can delete it.' using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.settle_consent() returns trigger language plpgsql set search_path = '' as $$
declare
  v_signed constant int := (select count(*) from jsonb_array_elements(new.signers) where value ->> 'signed_at' is not null);
  v_missing constant int := new.required_signers - v_signed;
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
begin
  -- A backup brings back what was on record. What only admins can record, only they bring back.
  if current_setting('app.restoring', true) = 'on' and v_is_admin then return new; end if;
  if tg_op = 'UPDATE' then
    if app.consent_text(new) <> app.consent_text(old) or old.effective_date <> coalesce(new.effective_date, 'infinity') then
      if app.is_signed_consent(old) then
        raise exception 'Somebody has signed this text. Write a new consent instead.' using errcode = '23514';
      elsif new.signers @? '$[*].signer_id' then
        -- The directors have the earlier text before them: signing that says nothing about this one.
        new.signers := (select jsonb_agg(value - 'signer_id' order by n) from jsonb_array_elements(new.signers) with ordinality s (value, n));
        if new.status = 'circulated' then new.status := 'draft'; end if;
      end if;
    end if;
    if new.required_signers < old.required_signers and auth.uid() is not null and not v_is_admin
      and (old.status <> 'draft' or app.is_signed_consent(old))
    then
      raise exception 'The directors were asked already. Only workspace admins can do with fewer signatures.' using errcode = '42501';
    end if;
  end if;
  if new.status = 'circulated' and new.required_signers > 0 and v_missing <= 0 then
    new.status := 'approved';
    new.approved_at := now();
  elsif new.status = 'approved' and v_missing > 0
    and (tg_op = 'INSERT' or old.status <> 'approved' or new.signers <> old.signers)
  then
    raise exception '% more % needed before this is approved.', v_missing,
      case v_missing when 1 then 'signature is' else 'signatures are' end using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.note_consent_signature() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_board_consents c set signers = (
    select jsonb_agg(case when value ->> 'signer_id' = new.id::text
        and lower(trim(value ->> 'email')) = lower(trim(coalesce(new.stands_in_for ->> 'email', new.email)))
      then value || jsonb_build_object('signed_at', coalesce(new.signed_at, now())) else value end order by n)
    from jsonb_array_elements(c.signers) with ordinality s (value, n))
  where c.signers @> jsonb_build_array(jsonb_build_object('signer_id', new.id));
  return null;
end $$;

create or replace function public.sharewick_add_company(
  p_workspace_id uuid, p_company jsonb, p_records jsonb default '{}', p_settings jsonb default '{}'
) returns uuid language plpgsql set search_path = '' as $$
declare
  v_company uuid := gen_random_uuid();
  v_table text;
begin
  insert into public.sharewick_companies (
    id, workspace_id, name, jurisdiction, incorporation_date, authorized_shares, option_pool_authorized, par_value
  )
  select v_company, p_workspace_id, c.name, c.jurisdiction, c.incorporation_date,
    coalesce(c.authorized_shares, 10000000), coalesce(c.option_pool_authorized, 0), c.par_value
  from jsonb_populate_record(null::public.sharewick_companies, p_company) c;
  if p_settings <> '{}' then perform public.sharewick_merge_settings(v_company, p_settings); end if;

  -- In this order, since later records point to earlier ones.
  foreach v_table in array array[
    'share_classes', 'shareholders', 'funding_rounds', 'safes', 'warrants', 'option_grants',
    'transactions', 'board_seats', 'snapshots', 'valuations'
  ] loop
    perform app.add_records(('public.sharewick_' || v_table)::regclass, v_company, p_records -> v_table);
  end loop;
  return v_company;
end $$;

select app.offer('public.sharewick_add_company(uuid,jsonb,jsonb,jsonb)', 'authenticated');

create or replace function app.note_vesting_events() returns trigger language plpgsql set search_path = '' as $$
declare v_grants uuid[];
begin
  if tg_op = 'INSERT' then
    select array_agg(distinct grant_id) into v_grants from after_change;
  elsif tg_op = 'DELETE' then
    select array_agg(distinct grant_id) into v_grants from before_change;
  else
    select array_agg(distinct id) into v_grants
    from (select grant_id from after_change union select grant_id from before_change) g (id);
  end if;
  update public.sharewick_option_grants set early_vests = app.early_vests(id) where id = any (v_grants);
  return null;
end $$;

create or replace function public.sharewick_import_records(p_company_id uuid, p_payload jsonb) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_none constant uuid := '00000000-0000-0000-0000-000000000000';
  v_source text := coalesce(p_payload ->> 'source', 'a file');
  v_given int;
  v_count int;
  v_inserted int := 0;
  v_classes int := 0;
begin
  -- Two imports of one file at the same moment would both find nothing there.
  perform pg_advisory_xact_lock(hashtextextended('import ' || p_company_id, 0));
  select sum(jsonb_array_length(app.list(p_payload -> list))) into v_given
  from unnest(array['shareClasses', 'shareholders', 'rounds', 'grants']) list;

  insert into public.sharewick_share_classes (
    company_id, name, class_type, authorized_shares, price_per_share, original_issue_price,
    liquidation_preference, seniority)
  select p_company_id, trim(i.name), coalesce(i.class_type, app.class_type_of(i.name)),
    coalesce(i.authorized_shares, 0), i.price_per_share,
    case when coalesce(i.class_type, app.class_type_of(i.name)) = 'preferred' then nullif(i.price_per_share, 0) end,
    coalesce(i.liquidation_preference, 1), coalesce(i.seniority, 0)
  from (
    select distinct on (app.name_key(r.name)) r.*, n
    from jsonb_array_elements(app.list(p_payload -> 'shareClasses')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_share_classes, e.item) r
    where (item ->> 'duplicate')::boolean is not true
    order by app.name_key(r.name), n
  ) i
  where not exists (select from public.sharewick_share_classes c
    where c.company_id = p_company_id and app.name_key(c.name) = app.name_key(i.name))
  order by i.n;
  get diagnostics v_inserted = row_count;

  -- Classes that only the holders name.
  insert into public.sharewick_share_classes (company_id, name, class_type)
  select p_company_id, i.name, app.class_type_of(i.name)
  from (
    select distinct on (app.name_key(item ->> 'share_class_name')) trim(item ->> 'share_class_name') as name
    from jsonb_array_elements(app.list(p_payload -> 'shareholders')) item
    where trim(item ->> 'share_class_name') <> ''
  ) i
  where not exists (select from public.sharewick_share_classes c
    where c.company_id = p_company_id and app.name_key(c.name) = app.name_key(i.name));
  get diagnostics v_classes = row_count;

  with classes as (
    select distinct on (app.name_key(name)) app.name_key(name) as key, id
    from public.sharewick_share_classes where company_id = p_company_id
    order by app.name_key(name), archived_at nulls first, created_at, id
  ), given as (
    select e.n, e.item, h.name, h.type, h.shares, h.invested_amount, h.notes, nullif(trim(h.email), '') as email,
      app.name_key(h.name) as name_key, coalesce(lower(trim(h.email)), '') as email_key,
      coalesce(h.share_class_id, c.id, v_none) as class_id,
      -- The same line twice; two lines with different shares are two holdings.
      row_number() over (partition by app.name_key(h.name), lower(trim(h.email)), coalesce(h.share_class_id, c.id),
        h.shares, h.invested_amount order by e.n) as copy
    from jsonb_array_elements(app.list(p_payload -> 'shareholders')) with ordinality e (item, n)
    cross join lateral jsonb_populate_record(null::public.sharewick_shareholders, e.item) h
    left join classes c on c.key = app.name_key(e.item ->> 'share_class_name')
  ), known as (
    select app.name_key(name) as name_key, coalesce(lower(trim(email)), '') as email_key,
      coalesce(share_class_id, v_none) as class_id
    from public.sharewick_shareholders where company_id = p_company_id and archived_at is null
  ), by_email as (
    select distinct email_key, class_id from known where email_key <> ''
  ), by_name as (
    select name_key, class_id, bool_or(email_key = '') as lacks_email from known group by name_key, class_id
  )
  insert into public.sharewick_shareholders (
    company_id, name, email, type, shares, share_class_id, invested_amount, notes)
  select p_company_id, trim(g.name), g.email, coalesce(g.type, 'entity'), coalesce(g.shares, 0),
    nullif(g.class_id, v_none), g.invested_amount,
    case when g.item ? 'notes' then g.notes else 'Imported from ' || v_source end
  from given g
  left join by_email m on m.email_key = g.email_key and m.class_id = g.class_id
  left join by_name w on w.name_key = g.name_key and w.class_id = g.class_id
  where not coalesce((g.item ->> 'duplicate')::boolean, g.copy > 1 or m.email_key is not null
    or w.name_key is not null and (w.lacks_email or g.email_key = ''))
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  -- Without a price, a preferred class would pay its investors as common holders. Where the file names
  -- none, it is what the largest of them paid.
  update public.sharewick_share_classes c set price_per_share = p.price, original_issue_price = p.price
  from (
    select distinct on (share_class_id) share_class_id, trim_scale(round(invested_amount / shares, 8)) as price
    from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null and shares > 0 and invested_amount > 0
    order by share_class_id, invested_amount desc, id
  ) p
  where c.id = p.share_class_id and c.created_at = now() and c.class_type = 'preferred'
    and coalesce(c.original_issue_price, c.price_per_share, 0) = 0;

  insert into public.sharewick_funding_rounds (
    company_id, name, status, round_date, raised_amount, pre_money_valuation, post_money_valuation,
    price_per_share, shares_issued, lead_investor)
  select p_company_id, trim(i.name), case when i.round_date > current_date then 'open' else 'closed' end,
    i.round_date, coalesce(i.raised_amount, 0), coalesce(i.pre_money_valuation, 0),
    coalesce(i.post_money_valuation, 0), coalesce(i.price_per_share, 0), coalesce(i.shares_issued, 0), i.lead_investor
  from (
    select distinct on (app.name_key(r.name)) r.*, n
    from jsonb_array_elements(app.list(p_payload -> 'rounds')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_funding_rounds, e.item) r
    where (item ->> 'duplicate')::boolean is not true
    order by app.name_key(r.name), n
  ) i
  where not exists (select from public.sharewick_funding_rounds r
    where r.company_id = p_company_id and app.name_key(r.name) = app.name_key(i.name))
  order by i.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  -- A person may get two grants on one day, so equal grants of one file are all added; those that the
  -- company has are counted off against them.
  with holders as (
    select id, app.name_key(name) as name_key, coalesce(lower(trim(email)), '') as email_key, created_at
    from public.sharewick_shareholders where company_id = p_company_id and archived_at is null
  ), by_email as (
    select distinct on (email_key) * from holders where email_key <> '' order by email_key, created_at, id
  ), by_name as (
    select distinct on (name_key) * from holders order by name_key, created_at, id
  ), given as (
    select e.n, g.*, app.name_key(g.recipient_name) as name_key, coalesce(lower(trim(g.recipient_email)), '') as email_key,
      row_number() over (partition by app.name_key(g.recipient_name), g.grant_date, g.shares_granted, g.strike_price
        order by e.n) as copy
    from jsonb_array_elements(app.list(p_payload -> 'grants')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_option_grants, e.item) g
  ), known as (
    select app.name_key(recipient_name) as name_key, grant_date, shares_granted, strike_price, count(*) as copies
    from public.sharewick_option_grants where company_id = p_company_id and archived_at is null
    group by 1, 2, 3, 4
  )
  insert into public.sharewick_option_grants (
    company_id, shareholder_id, recipient_name, recipient_email, grant_date, grant_type, status, shares_granted,
    shares_vested, shares_exercised, strike_price, current_fmv, vesting_start_date, vesting_period_months,
    cliff_months, vesting_schedule, notes)
  select p_company_id, coalesce(m.id, w.id), trim(g.recipient_name), nullif(trim(g.recipient_email), ''),
    coalesce(g.grant_date, current_date), g.grant_type,
    case when g.shares_exercised >= g.shares_granted then 'exercised'
      when g.shares_vested >= g.shares_granted then 'fully_vested' else 'vesting' end,
    g.shares_granted, coalesce(g.shares_vested, 0), coalesce(g.shares_exercised, 0), coalesce(g.strike_price, 0),
    nullif(g.current_fmv, 0), coalesce(g.vesting_start_date, g.grant_date, current_date), g.vesting_period_months,
    g.cliff_months, coalesce(g.vesting_schedule, 'monthly'), 'Imported from ' || v_source
  from given g
  left join by_email m on m.email_key = g.email_key
  left join by_name w on w.name_key = g.name_key and (w.email_key = '' or g.email_key = '')
  left join known k on k.name_key = g.name_key and k.grant_date = g.grant_date
    and k.shares_granted = g.shares_granted and k.strike_price = coalesce(g.strike_price, 0)
  where g.copy > coalesce(k.copies, 0)
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  return jsonb_build_object('inserted', v_inserted + v_classes, 'skipped', v_given - v_inserted);
end $$;

select app.offer('public.sharewick_import_records(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger note_workflow_writer before insert or update on public.inkseal_workflows
  for each row execute function app.note_workflow_writer();
create trigger keep_words before delete on public.inkseal_comments
  for each row when (current_user = 'authenticated') execute function app.keep_words();
create trigger keep_signed before delete on public.sharewick_board_consents
  for each row when (current_user = 'authenticated') execute function app.keep_signed_consent();
-- Who was asked to approve a text is for whoever asked them, or an admin, to say.
create policy own_question on public.scrivana_approvals as restrictive for delete to authenticated
  using (requested_by = (select auth.uid()) or document_id in (
    select id from public.scrivana_documents where workspace_id = any ((select app.my_workspaces('admin'))::uuid[])));

create trigger note_added after insert on public.sharewick_vesting_events
  referencing new table as after_change for each statement execute function app.note_vesting_events();
create trigger note_changed after update on public.sharewick_vesting_events
  referencing old table as before_change new table as after_change for each statement execute function app.note_vesting_events();
create trigger note_removed after delete on public.sharewick_vesting_events
  referencing old table as before_change for each statement execute function app.note_vesting_events();

-- A notary's seal is theirs.
create policy own_change on public.inkseal_notary_seals as restrictive for update to authenticated
  using (created_by = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));
create policy own_removal on public.inkseal_notary_seals as restrictive for delete to authenticated
  using (created_by = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]));
