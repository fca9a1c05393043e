-- Whether a file was sent to be signed, or goes out by itself: then it is what its sender put there.
create or replace function app.is_sent(p_file text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.inkseal_file_digests where path = p_file) or exists (
    select from public.inkseal_documents d
    where workspace_id::text = split_part(p_file, '/', 1) and app.is_on_its_way(d) and p_file in (
      split_part(split_part(file_url, '/inkseal-documents/', 2), '?', 1),
      split_part(split_part(signed_file_url, '/inkseal-documents/', 2), '?', 1)))
$$;

-- What a signer's fields and signature say, as one short text.
create or replace function app.signed_digest(p_signer_id uuid) returns text
language sql stable set search_path = '' as $$
  select app.lines_hash(
    (select jsonb_agg(jsonb_build_array(id, value) order by id) from public.inkseal_fields where signer_id = p_signer_id)::text,
    (select string_agg(picture, ' ' order by created_at) from public.inkseal_signatures where signer_id = p_signer_id))
$$;

-- Refuses where something is no longer what was signed: a file made of it would pass for genuine.
create or replace function public.inkseal_require_unchanged(p_document_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v_names text;
begin
  select string_agg(s.name, ', ') into v_names
  from public.inkseal_audit_trail e
  join public.inkseal_signers s on s.id = e.signer_id
  left join public.inkseal_audit_seals l on l.entry_id = e.id
  where e.document_id = p_document_id and e.action in ('signed', 'signed_in_person') and e.metadata ? 'signed_sha256'
    and (e.metadata ->> 'signed_sha256' <> app.signed_digest(s.id)
      or l.details_hash is distinct from app.lines_hash(e.ip_address, e.user_agent, e.geolocation::text, e.metadata::text));
  if v_names is not null then
    raise exception 'What % has signed was changed afterwards, so no signed file is made of it. The file that was made at first still counts.', v_names
      using errcode = 'PT409', detail = 'changed_after_signing';
  end if;
end $$;
select app.offer('public.inkseal_require_unchanged(uuid)', 'service_role');

-- Names the newest signed file of an agreement. The digests of earlier ones stay.
create or replace function public.inkseal_add_signed_file(
  p_document_id uuid, p_url text, p_path text, p_sha256 text, p_file_size bigint, p_user_id uuid default null
) returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.inkseal_file_digests where document_id = p_document_id and kind = 'signed') then
    perform app.note_agreement(p_document_id, null, 'sealed_again', '{}',
      jsonb_strip_nulls(jsonb_build_object('user_id', p_user_id, 'sha256', p_sha256)));
  end if;
  insert into public.inkseal_file_digests (document_id, kind, path, sha256, file_size)
  values (p_document_id, 'signed', p_path, p_sha256, p_file_size);
  update public.inkseal_documents set signed_file_url = p_url where id = p_document_id;
end $$;
select app.offer('public.inkseal_add_signed_file(uuid,text,text,text,bigint,uuid)', 'service_role');

create or replace function app.tell_of_agreement(p_document public.inkseal_documents, p_event text, p_signer jsonb default null) returns void
language sql security definer set search_path = '' as $$
  select app.tell_webhooks('inkseal', p_document.workspace_id, 'agreement.' || p_event, jsonb_strip_nulls(jsonb_build_object(
    'agreement', jsonb_build_object('id', p_document.id, 'title', p_document.title, 'status', p_document.status,
      'document_type', p_document.document_type, 'created_at', p_document.created_at, 'expires_at', p_document.expires_at,
      'completed_at', p_document.completed_at),
    'signer', p_signer)))
$$;

-- Every event of an agreement stands in its history, so everything that follows from one begins here: at
-- the end of the transaction, when the agreement is what the event says.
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

  perform app.tell_of_agreement(v_document, v_event, case when v_signer.id is not null then jsonb_build_object(
    'id', v_signer.id, 'name', v_signer.name, 'email', v_signer.email, 'status', v_signer.status) end);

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

create or replace function app.utc_text(p_time timestamptz) returns text language sql stable set search_path = '' as $$
  select to_char(p_time at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.US"Z"')
$$;

create or replace function app.lines_hash(variadic p_lines text[]) returns text language sql immutable set search_path = '' as $$
  select encode(sha256(convert_to(array_to_string(p_lines, E'\n', ''), 'UTF8')), 'hex')
$$;

-- One line of an agreement's history stands behind the other, also where a single step writes several: the
-- last signature comes before the completion. It keeps who the signer was: somebody else may stand in for them later.
create or replace function app.note_agreement(
  p_document_id uuid, p_signer_id uuid, p_action text, p_entry jsonb default '{}', p_metadata jsonb default '{}'
) returns void language sql set search_path = '' as $$
  insert into public.inkseal_audit_trail (document_id, signer_id, action, ip_address, user_agent, metadata, created_at)
  select p_document_id, p_signer_id, p_action, p_entry ->> 'ip', left(p_entry ->> 'agent', 500),
    coalesce((select jsonb_build_object('signer_name', name, 'email', email) from public.inkseal_signers where id = p_signer_id), '{}')
      || p_metadata,
    greatest(now(), max(created_at) + interval '1 microsecond')
  from public.inkseal_audit_trail where document_id = p_document_id
$$;

-- Who the signer of an entry was. The first entries don't say; there it is whoever the next change took over from, else
-- the signer of today.
create or replace function app.signer_then(p_signer_id uuid, p_metadata jsonb, p_at timestamptz)
returns table (name text, email text) language sql stable security definer set search_path = '' as $$
  select f.name, f.email from (
    select 1 as rank, p_metadata ->> 'signer_name' as name, p_metadata ->> 'email' as email
    union all
    (select 2, coalesce(metadata ->> 'from', split_part(metadata ->> 'before', ' <', 1)),
      coalesce(metadata ->> 'from_email', nullif(rtrim(split_part(metadata ->> 'before', ' <', 2), '>'), ''))
    from public.inkseal_audit_trail
    where not p_metadata ? 'signer_name' and signer_id = p_signer_id and created_at > p_at
      and action in ('delegated', 'delegation_ended', 'signer_changed')
    order by created_at limit 1)
    union all
    select 3, s.name, s.email from public.inkseal_signers s where s.id = p_signer_id
    union all
    select 4, null, p_metadata ->> 'email'
  ) f where f.name is not null or f.rank = 4 order by f.rank limit 1
$$;

create or replace function app.seal_entry() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_previous text;
  v_details text := app.lines_hash(new.ip_address, new.user_agent, new.geolocation::text, new.metadata::text);
begin
  select event_hash into v_previous from public.inkseal_audit_seals
  where document_id = new.document_id order by number desc limit 1;
  v_previous := coalesce(v_previous, '');
  insert into public.inkseal_audit_seals
    (entry_id, document_id, number, signer_id, action, created_at, details_hash, previous_hash, event_hash)
  values (new.id, new.document_id, nextval('app.audit_number'), new.signer_id, new.action, new.created_at, v_details, v_previous,
    app.lines_hash(v_previous, app.utc_text(new.created_at), new.document_id::text, new.signer_id::text, new.action, v_details));
  return null;
end $$;

-- The last signature and the completion belong to one moment. Each entry is a little later than the one that it
-- follows, so that every list and certificate has them in their order.
create or replace function app.order_entry() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Two entries of one agreement at the same moment would both follow the same one.
  perform pg_advisory_xact_lock(hashtextextended('audit ' || new.document_id, 0));
  new.created_at := greatest(new.created_at, (
    select max(created_at) + interval '1 microsecond' from public.inkseal_audit_trail where document_id = new.document_id));
  return new;
end $$;
