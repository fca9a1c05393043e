-- A corrected address is another mailbox: what reached the old one opens nothing any more.
create or replace function app.renew_token() returns trigger language plpgsql set search_path = '' as $$
begin
  new.signing_token := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
  new.consented_at := null;
  new.viewed_at := null;
  new.notified_at := null;
  new.asked_at := null;
  return new;
end $$;

create or replace function app.renew_links() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.inkseal_links set
    token = case way when 'hand' then new.signing_token
      else replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '') end
  where signer_id = new.id;
  return null;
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

-- Whose turn it is: everyone who still has to sign, or in sequence those who stand first among them.
create or replace function public.inkseal_current_signers(p_document_id uuid) returns setof public.inkseal_signers
language sql stable security definer set search_path = '' as $$
  with waiting as (
    select * from public.inkseal_signers
    where document_id = p_document_id and role <> 'cc' and status not in ('signed', 'completed', 'declined'))
  select w.* from waiting w join public.inkseal_documents d on d.id = w.document_id
  where d.signing_order is distinct from 'sequential'
    or w.order_position = (select min(order_position) from waiting)
  order by w.order_position, w.created_at
$$;
select app.offer('public.inkseal_current_signers(uuid)', 'service_role');

-- Notes that a signer's link was mailed, or why not.
create or replace function public.inkseal_note_mail(p_signer_id uuid, p_error text, p_is_reminder boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v_signer public.inkseal_signers;
begin
  update public.inkseal_signers set
    mail_error = p_error,
    notified_at = case when p_error is null then now() else notified_at end,
    -- A reminder doesn't begin the signer's time anew.
    asked_at = case when p_error is null then coalesce(asked_at, now()) else asked_at end,
    reminder_count = reminder_count + case when p_is_reminder and p_error is null then 1 else 0 end
  where id = p_signer_id returning * into v_signer;
  if v_signer.id is not null and p_error is null then
    perform app.note_agreement(v_signer.document_id, v_signer.id,
      case when p_is_reminder then 'reminder_sent' else 'delivered' end, '{}',
      jsonb_build_object('email', v_signer.email));
  end if;
end $$;
select app.offer('public.inkseal_note_mail(uuid,text,boolean)', 'service_role');

-- Finds the signer for whom someone came, and what still has to be proved. An entry is one of
--   {"token", "can_mail"}              a link
--   {"in_person", "user_id"}           the signer whose turn it is on a device that is handed around
--   {"document_id", "user_id"}         a signed-in person whose own address is a signer's
-- with the "session" that codes have opened, "ip" and "agent" as the backend knows them, and the "day" and "seconds" that the page tells.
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

create or replace function public.inkseal_entered_link(p_entry jsonb) returns text
language sql stable security definer set search_path = '' as $$
  select l.token from app.enter_ceremony(p_entry) e join public.inkseal_links l on l.signer_id = (e.signer).id and l.way = 'mail'
$$;
select app.offer('public.inkseal_entered_link(jsonb)', 'service_role');

create or replace function app.ceremony_step(p_signer public.inkseal_signers, p_document public.inkseal_documents) returns text
language sql stable security definer set search_path = '' as $$
  select case
    when p_document.status in ('declined', 'voided', 'expired') then p_document.status
    when p_signer.status in ('signed', 'completed') then 'signed'
    when p_document.status = 'completed' then 'completed'
    when p_document.status = 'draft' then 'draft'
    when p_document.sent_at is null then 'unopened'
    when p_document.expires_at <= now() then 'expired'
    when p_signer.role = 'cc' then 'copy'
    when p_signer.id in (select id from public.inkseal_current_signers(p_document.id)) then 'open'
    else 'waiting' end
$$;

-- The same for whoever is about to act: everything is proved, and it is their turn. Others who sign the
-- same agreement at the same moment go one after the other.
create or replace function app.act_in_ceremony(
  p_entry jsonb, out signer public.inkseal_signers, out document public.inkseal_documents, out proof jsonb
) language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_step text;
begin
  select * into v from app.enter_ceremony(p_entry);
  if v.missing <> '{}' then
    raise exception 'Please verify that it is you again.' using errcode = 'PT401', detail = 'unauthorized';
  end if;
  proof := v.proof;
  select * into document from public.inkseal_documents where id = (v.document).id for update;
  select * into signer from public.inkseal_signers where id = (v.signer).id;
  v_step := app.ceremony_step(signer, document);
  if v_step <> 'open' then
    raise exception '%', case v_step
      when 'signed' then 'You have already signed this agreement.'
      when 'declined' then 'This agreement was declined.'
      when 'completed' then 'Everyone has signed this agreement already.'
      when 'voided' then 'The sender has withdrawn this agreement.'
      when 'expired' then 'The time to sign this agreement has run out.'
      when 'waiting' then 'Others sign before you. You will get a message when it is your turn.'
      when 'copy' then 'You only get a copy of this agreement.'
      else 'This agreement is not open for signing yet.' end
      using errcode = case v_step when 'expired' then 'PT410' else 'PT409' end, detail = v_step;
  end if;
end $$;

-- The signer agrees to sign electronically, and to the words that they were shown.
create or replace function public.inkseal_consent(p_entry jsonb, p_words text) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  select * into v from app.act_in_ceremony(p_entry);
  if (v.signer).consented_at is not null then return; end if;
  update public.inkseal_signers set consented_at = now() where id = (v.signer).id;
  perform app.note_agreement((v.document).id, (v.signer).id, 'consented', p_entry, jsonb_build_object('words', p_words));
end $$;
select app.offer('public.inkseal_consent(jsonb,text)', 'service_role');

create or replace function public.inkseal_decline(p_entry jsonb, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if coalesce(trim(p_reason), '') = '' then
    raise exception 'Say why you decline.' using errcode = 'PT422', detail = 'no_reason';
  end if;
  select * into v from app.act_in_ceremony(p_entry);
  update public.inkseal_signers set status = 'declined', declined_at = now(), decline_reason = trim(p_reason)
  where id = (v.signer).id;
  update public.inkseal_documents set status = 'declined' where id = (v.document).id;
  update public.inkseal_in_person_sessions set status = 'cancelled'
  where document_id = (v.document).id and status = 'active';
  perform app.note_agreement((v.document).id, (v.signer).id, 'declined', p_entry,
    jsonb_build_object('reason', trim(p_reason), 'identity', v.proof));
  perform app.tell_owner(v.document, 'declined', (v.signer).name || ' has declined to sign', trim(p_reason));
end $$;
select app.offer('public.inkseal_decline(jsonb,text)', 'service_role');

-- Which agreement a file belongs to, for whoever has the file and the agreement's number from its certificate.
create or replace function public.inkseal_find_file(p_document_id uuid, p_sha256 text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('kind', f.kind, 'title', d.title, 'status', d.status, 'completed_at', d.completed_at,
    'signers', (select jsonb_agg(jsonb_build_object('name', name, 'signed_at', signed_at) order by signed_at)
      from public.inkseal_signers where document_id = d.id and status in ('signed', 'completed')))
  from public.inkseal_file_digests f join public.inkseal_documents d on d.id = f.document_id
  where f.document_id = p_document_id and f.sha256 = p_sha256 order by f.kind desc limit 1
$$;
select app.offer('public.inkseal_find_file(uuid,text)', 'service_role');

-- The agreements that fit everything in `p_filter`: "state" (waiting, ending, overdue, mine, draft,
-- completed, closed), "folder", "text", and the search's own words "status", "signer", "tag" and "type".
-- The newest first, or where time runs out those that end first.
create or replace function public.inkseal_agreements(
  p_workspace_id uuid, p_filter jsonb default '{}', p_from integer default 0, p_count integer default 1000
) returns table (
  id uuid, title text, status text, priority text, tags text[], folder_id uuid, file_name text, has_file boolean,
  expires_at timestamptz, created_at timestamptz, updated_at timestamptz,
  signer_count integer, done_count integer, waits_for text[]
) language sql stable set search_path = '' as $$
  -- Signers are only looked up for the agreements of this page: the list stays as fast with thousands.
  with found as materialized (
    select d.* from public.inkseal_documents d
    where d.workspace_id = p_workspace_id
      and case p_filter ->> 'state'
        when 'waiting' then d.status in ('sent', 'pending', 'in_progress')
        when 'ending' then d.status in ('sent', 'pending', 'in_progress')
          and d.expires_at between now() and now() + interval '7 days'
        when 'overdue' then d.status in ('pending', 'in_progress') and d.expires_at < now()
        when 'mine' then d.id = any (array(
          select document_id from app.inkseal_waiting
          where workspace_id = p_workspace_id and email = (select app.my_email())))
        when 'draft' then d.status = 'draft'
        when 'completed' then d.status = 'completed'
        when 'closed' then d.status in ('declined', 'expired', 'voided')
        else true end
      and (p_filter ->> 'folder' is null or d.folder_id = (p_filter ->> 'folder')::uuid)
      and (p_filter ->> 'status' is null or d.status = p_filter ->> 'status')
      and (p_filter ->> 'type' is null or d.document_type = p_filter ->> 'type')
      and (p_filter ->> 'tag' is null or d.tags @> array[p_filter ->> 'tag'])
      and (p_filter ->> 'signer' is null or exists (
        select from public.inkseal_signers s where s.document_id = d.id
          and strpos(lower(s.name || ' ' || s.email), lower(p_filter ->> 'signer')) > 0))
      and (p_filter ->> 'text' is null
        or strpos(lower(concat_ws(' | ', d.title, d.file_name)), lower(p_filter ->> 'text')) > 0
        or exists (
          select from public.inkseal_signers s where s.document_id = d.id
            and strpos(lower(s.name || ' ' || s.email), lower(p_filter ->> 'text')) > 0))
    order by case when p_filter ->> 'state' in ('ending', 'overdue') then d.expires_at end, d.created_at desc, d.id
    offset p_from limit least(p_count, 1000)
  )
  select d.id, d.title, d.status, d.priority, d.tags, d.folder_id, d.file_name, d.file_url is not null,
    d.expires_at, d.created_at, d.updated_at, s.signers, s.done, coalesce(s.next, '{}')
  from found d cross join lateral (
    select count(*) filter (where role <> 'cc')::integer as signers,
      count(*) filter (where role <> 'cc' and status in ('signed', 'completed'))::integer as done,
      array_agg(name order by order_position, created_at) filter (
        where is_waiting and (d.signing_order is distinct from 'sequential' or order_position = first)) as next
    from (
      select *, min(order_position) filter (where is_waiting) over () as first
      from (
        select name, role, status, order_position, created_at, role <> 'cc' and status not in ('signed', 'completed', 'declined')
          and d.status in ('sent', 'pending', 'in_progress') as is_waiting
        from public.inkseal_signers where document_id = d.id
      ) own
    ) own
  ) s
  order by case when p_filter ->> 'state' in ('ending', 'overdue') then d.expires_at end, d.created_at desc, d.id
$$;
select app.offer('public.inkseal_agreements(uuid,jsonb,integer,integer)', 'authenticated');

-- Hands the signatures of those who are away to whoever stands in for them. The delegate gets a link of their
-- own and signs in their own name; the history says for whom. Only a proven address is someone's to hand over,
-- and nobody signs for both sides.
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

-- Keeps what the signer's page tells of a visit: how long each page was in view, how far it was read, and what
-- was done in each field. Only for whoever is signing, and with a limit, since a page can send anything.
create or replace function public.inkseal_note_visit(p_entry jsonb, p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  select * into v from app.enter_ceremony(p_entry);
  if v.missing <> '{}' or app.ceremony_step(v.signer, v.document) <> 'open' or 2000 < (
    select count(*) from public.inkseal_signer_events where signer_id = (v.signer).id
  ) then return; end if;
  insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, created_at, metadata)
  select (v.document).id, (v.signer).id, e.type, p_entry ->> 'ip',
    clock_timestamp() - interval '1 millisecond' * least(greatest(coalesce(e.ago, 0), 0), 3600000),
    jsonb_strip_nulls(jsonb_build_object(
      'page', coalesce(f.page_number, e.page), 'ms', least(greatest(e.ms, 0), 86400000), 'depth', least(greatest(e.depth, 0), 100),
      'field_id', f.id, 'field_label', coalesce(nullif(f.label, ''), f.field_type), 'field_type', f.field_type,
      'filled', case when f.id is not null then coalesce(e.filled, false) end,
      'errors', case when f.id is not null then least(greatest(e.errors, 0), 100) end,
      'agent', left(p_entry ->> 'agent', 500)))
  from jsonb_to_recordset(app.list(p_events)) as e (
    type text, ago numeric, page integer, ms numeric, depth numeric, field uuid, filled boolean, errors integer)
  left join public.inkseal_fields f on f.id = e.field and f.signer_id = (v.signer).id
  where e.type = 'viewed_page' and e.page between 1 and coalesce((v.document).page_count, 1)
    or e.type = 'left_field' and f.id is not null
  limit 200;
end $$;
select app.offer('public.inkseal_note_visit(jsonb,jsonb)', 'service_role');

-- Whom the others sign with is part of the agreement, so the history tells of every change once it is out.
create or replace function app.note_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.inkseal_documents
    where id = coalesce(new.document_id, old.document_id) and status <> 'draft'
  ) then
    perform app.note_agreement(coalesce(new.document_id, old.document_id), new.id,
      case tg_op when 'INSERT' then 'signer_added' when 'DELETE' then 'signer_removed' else 'signer_changed' end, '{}',
      jsonb_build_object('user_id', auth.uid(), 'before', old.name || ' <' || old.email || '>'));
  end if;
  return null;
end $$;

create or replace function app.guard_party() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if old.role <> 'cc' and exists (
    select from public.inkseal_signers where document_id = old.document_id and status in ('signed', 'completed')
  ) then
    raise exception 'Someone has signed this agreement together with %. Void it and send a new one without them.', old.name
      using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

-- What a code has opened ends with the question that it answered.
create or replace function app.end_signer_sessions() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.outside_sessions where link_id in (
    select id from public.inkseal_links where signer_id = (to_jsonb(new) ->> tg_argv[0])::uuid);
  return null;
end $$;

-- Writes an agreement's signers together with its order, or nothing of it, under the caller's own row rules.
-- What a signer leaves out stays as it is. With p_is_whole the list is complete: whoever is missing goes.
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

create or replace function app.follow_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.scrivana_signatures set status = new.status where agreement_signer_id = new.id;
  return null;
end $$;

-- What a signer is shown: the file, their own fields and what others have filled in, and nothing before
-- they have proved who they are.
create or replace function public.inkseal_read_ceremony(p_entry jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_step text;
  v_sender jsonb;
  v_signed_file text;
begin
  select * into v from app.enter_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  v_sender := (
    select jsonb_build_object(
      'name', (select coalesce(display_name, email) from public.profiles
        where user_id = coalesce(v_document.owner_id, v_document.created_by)),
      'company', coalesce(nullif(b.company_name, ''), w.name),
      -- From the backend's own root on: people outside reach it by another name.
      'logo_url', case when b.signing_show_branding then
        regexp_replace(b.logo_url, '^https?://[^/]+(?=/storage/v1/object/public/branding/)', '') end,
      'color', b.primary_color, 'welcome', nullif(b.signing_page_message, ''),
      'look', case when b.workspace_id is not null then jsonb_build_object(
        'theme', b.signing_page_theme, 'title', nullif(b.signing_page_title, ''), 'background', nullif(b.signing_page_bg, ''),
        'button', nullif(b.signing_button_text, ''), 'has_progress', b.signing_show_progress, 'has_company', b.signing_show_branding,
        'accent', b.accent_color, 'font', b.font_family, 'radius', b.border_radius, 'is_powered', b.show_powered_by) end)
    from public.workspaces w left join public.inkseal_branding b on b.workspace_id = w.id
    where w.id = v_document.workspace_id);
  if v.missing <> '{}' then
    return jsonb_build_object('missing', v.missing, 'sender', v_sender,
      'email_hint', regexp_replace(v_signer.email, '^(.)[^@]*', '\1•••'));
  end if;

  v_step := app.ceremony_step(v_signer, v_document);
  if v_step = 'draft' then
    raise exception 'This agreement is not open for signing yet.' using errcode = 'PT409', detail = 'draft';
  elsif v_step = 'unopened' then
    -- Sent, but the backend has not read its file yet: it does so now, and asks again.
    return jsonb_build_object('unopened', v_document.id);
  end if;
  if v_step = 'open' then
    if v_signer.viewed_at is null then
      update public.inkseal_signers set viewed_at = now() where id = v_signer.id;
      perform app.note_agreement(v_document.id, v_signer.id, 'viewed', p_entry, jsonb_build_object('identity', v.proof));
    end if;
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address)
    select v_document.id, v_signer.id, 'link_clicked', p_entry ->> 'ip'
    where not exists (
      select from public.inkseal_signer_events
      where signer_id = v_signer.id and event_type = 'link_clicked' and created_at > now() - interval '10 minutes');
  end if;
  if v_document.status = 'completed' then
    v_signed_file := split_part(split_part(v_document.signed_file_url, '/inkseal-documents/', 2), '?', 1);
  end if;
  return jsonb_build_object(
    'step', v_step, 'sender', v_sender,
    'form', app.shown_form(v_document.id, v_signer.id),
    'agreement', jsonb_build_object(
      'id', v_document.id, 'title', v_document.title, 'message', v_document.message,
      'page_count', v_document.page_count, 'expires_at', v_document.expires_at,
      'completed_at', v_document.completed_at,
      'file', case when v_step in ('open', 'waiting', 'signed', 'copy', 'completed') then
        split_part(split_part(v_document.file_url, '/inkseal-documents/', 2), '?', 1) end,
      'signed_file', v_signed_file,
      'sha256', (select sha256 from public.inkseal_file_digests
        where document_id = v_document.id and kind = 'original' order by created_at limit 1),
      'signed_sha256', (select sha256 from public.inkseal_file_digests
        where document_id = v_document.id and path = v_signed_file)),
    'signer', jsonb_build_object('id', v_signer.id, 'name', v_signer.name, 'email', v_signer.email,
      'role', v_signer.role, 'signed_at', v_signer.signed_at, 'has_consented', v_signer.consented_at is not null,
      'stands_in_for', v_signer.stands_in_for ->> 'name'),
    'fields', (select coalesce(jsonb_agg(to_jsonb(f) - array['created_at', 'updated_at']
        order by f.page_number, f.y, f.x, f.id), '[]')
      from public.inkseal_fields f where f.document_id = v_document.id and f.signer_id = v_signer.id),
    'filled', (select coalesce(jsonb_agg(jsonb_build_object('id', f.id, 'field_type', f.field_type,
        'page_number', f.page_number, 'x', f.x, 'y', f.y, 'width', f.width, 'height', f.height,
        'font_size', f.font_size, 'value', f.value)), '[]')
      from public.inkseal_fields f
      where f.document_id = v_document.id and f.signer_id is distinct from v_signer.id and trim(f.value) <> ''),
    'watermarks', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'text', text, 'opacity', opacity,
        'rotation', rotation, 'font_size', font_size, 'color', color, 'position', position) order by created_at, id), '[]')
      from public.inkseal_watermarks where document_id = v_document.id and enabled));
end $$;
select app.offer('public.inkseal_read_ceremony(jsonb)', 'service_role');

-- What signers have put in place of what the sender had filled in.
create or replace function app.changes_in_words(p_document_id uuid, p_signer_id uuid default null) returns text
language sql stable set search_path = '' as $$
  select string_agg(format('%s changed “%s” from “%s” to “%s”.', e.metadata ->> 'signer_name', c ->> 'label', c ->> 'from',
    coalesce(c ->> 'to', 'nothing')), ' ' order by e.created_at)
  from public.inkseal_audit_trail e, jsonb_array_elements(app.list(e.metadata -> 'changes')) c
  where e.document_id = p_document_id and e.signer_id = coalesce(p_signer_id, e.signer_id)
$$;

-- Signs: checks that everything required is there, then writes values, signature, signer, history and the
-- agreement's state together. The agreement is completed with its last signature.
--
-- Where the page says what it showed ("form" in the entry), nothing of that may have changed. A field that it can't
-- have shown stays empty, whatever the sender has put there.
create or replace function public.inkseal_sign(p_entry jsonb, p_values jsonb, p_signature text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_field public.inkseal_fields;
  v_value text;
  v_changes jsonb := '[]';
  v_in_person boolean := p_entry ? 'in_person';
  v_is_last boolean;
begin
  select * into v from app.act_in_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  if p_entry ->> 'form' <> app.shown_form(v_document.id, v_signer.id) or exists (
    select from public.inkseal_fields f where signer_id = v_signer.id and app.is_fixed(f) and not p_values ? f.id::text
  ) then
    raise exception 'The sender has changed this agreement meanwhile. Open your link again and look at it once more.'
      using errcode = 'PT409', detail = 'changed';
  end if;
  if v_signer.consented_at is null then
    raise exception 'Agree to sign electronically first.' using errcode = 'PT409', detail = 'no_consent';
  end if;
  if exists (
    select from jsonb_object_keys(p_values) k
    where not exists (select from public.inkseal_fields where id::text = k and signer_id = v_signer.id)
  ) then
    raise exception 'This field is not yours to fill.' using errcode = 'PT403', detail = 'wrong_field';
  end if;
  if coalesce(p_signature, '') !~ '^data:image/(png|jpeg);base64,[A-Za-z0-9+/=]+$' or length(p_signature) > 700000 then
    raise exception 'Your signature is missing.' using errcode = 'PT422', detail = 'no_signature';
  end if;

  for v_field in
    select * from public.inkseal_fields where document_id = v_document.id and signer_id = v_signer.id
    order by page_number, y, x, id
  loop
    v_value := case when app.is_fixed(v_field) then v_field.default_value
      else app.checked_value(v_field, p_values ->> v_field.id::text, p_entry ->> 'day') end;
    if v_value is null and v_field.required then
      raise exception '"%" on page % is still empty.', coalesce(nullif(v_field.label, ''), v_field.field_type), v_field.page_number
        using errcode = 'PT422', detail = 'missing_field';
    end if;
    update public.inkseal_fields set value = v_value, filled_at = case when v_value is not null then now() end
    where id = v_field.id;
    if trim(v_field.default_value) not in ('', 'false') and v_value is distinct from v_field.default_value
      and v_field.field_type not in ('signature', 'initials', 'date_signed') then
      v_changes := v_changes || jsonb_build_object('label', coalesce(nullif(v_field.label, ''), v_field.field_type),
        'from', v_field.default_value, 'to', v_value);
    end if;
    if v_value is not null then
      insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
      values (v_document.id, v_signer.id, 'field_filled', p_entry ->> 'ip',
        jsonb_build_object('field_label', coalesce(nullif(v_field.label, ''), v_field.field_type)));
    end if;
  end loop;
  -- Everybody else waits while these are written into the file.
  if 100000 < (select sum(length(value)) from public.inkseal_fields
    where document_id = v_document.id and field_type not in ('signature', 'initials'))
  then
    raise exception 'The fields of this agreement hold more text than can be written into it.' using errcode = 'PT422', detail = 'too_long';
  end if;

  if p_entry ? 'seconds' then
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
    values (v_document.id, v_signer.id, 'time_on_page', p_entry ->> 'ip', jsonb_build_object('seconds', p_entry -> 'seconds'));
  end if;
  insert into public.inkseal_signatures (signer_id, document_id, picture) values (v_signer.id, v_document.id, p_signature);
  update public.inkseal_signers set status = case when v_in_person then 'completed' else 'signed' end, signed_at = now()
  where id = v_signer.id;
  perform app.note_agreement(v_document.id, v_signer.id, case when v_in_person then 'signed_in_person' else 'signed' end,
    p_entry, jsonb_build_object('signer_name', v_signer.name, 'email', v_signer.email, 'identity', v.proof,
      'signed_sha256', app.signed_digest(v_signer.id)) || case when v_changes <> '[]' then jsonb_build_object('changes', v_changes) else '{}' end);

  v_is_last := not exists (
    select from public.inkseal_signers where document_id = v_document.id and role <> 'cc'
      and status not in ('signed', 'completed'));
  update public.inkseal_documents set status = case when v_is_last then 'completed' else 'in_progress' end,
    completed_at = case when v_is_last then now() end
  where id = v_document.id;
  if v_in_person then perform app.advance_session((p_entry ->> 'in_person')::uuid); end if;

  if v_is_last then
    perform app.note_agreement(v_document.id, null, case when v_in_person then 'completed_in_person' else 'completed' end,
      '{}', jsonb_build_object('total_signers', (
        select count(*) from public.inkseal_signers where document_id = v_document.id and role <> 'cc')));
    perform app.tell_owner(v_document, 'completed', 'Everyone has signed', app.changes_in_words(v_document.id));
    perform public.schedule_work('inkseal-seal', jsonb_build_object('document_id', v_document.id), now(), v_document.id::text);
  else
    perform app.tell_owner(v_document, 'signed', v_signer.name || ' has signed', app.changes_in_words(v_document.id, v_signer.id));
    if v_document.signing_order = 'sequential' then
      perform public.schedule_work('inkseal-next-signer', jsonb_build_object('document_id', v_document.id), now(),
        v_signer.id::text);
    end if;
  end if;
  return jsonb_build_object('is_completed', v_is_last);
end $$;
select app.offer('public.inkseal_sign(jsonb,jsonb,text)', 'service_role');
