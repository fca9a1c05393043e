-- Nobody brings a contract into force without saying who signed it, and a risk belongs to the text that was read.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.pactora_sign_on_paper(p_contract_id uuid, p_party_ids uuid[], p_attachment_id uuid, p_day date) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_today constant date := (select app.workspace_day(workspace_id) from public.pactora_contracts where id = p_contract_id);
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  elsif not exists (select from public.pactora_attachments where id = p_attachment_id and contract_id = p_contract_id and kind = 'signed') then
    raise exception 'Add the scan of the signed contract first.' using errcode = 'PT422', detail = 'no_scan';
  elsif p_day > v_today or p_day is null then
    raise exception 'Nobody can have signed on a day that is still to come.' using errcode = 'PT422', detail = 'day';
  end if;
  perform app.pactora_let_out(p_contract_id, null);
  update public.pactora_parties set signing_status = 'signed', signed_at = p_day where contract_id = p_contract_id and id = any (p_party_ids);
  select * into v from public.pactora_contracts where id = p_contract_id;
  perform app.happened(v, 'signed_on_paper', array[v.owner_id], jsonb_build_object('message', (
    select string_agg(name, ', ' order by sequence, created_at) from public.pactora_parties where contract_id = v.id and id = any (p_party_ids))));
  if exists (select from public.pactora_parties where contract_id = v.id and signing_status <> 'signed') then return; end if;
  perform app.pactora_bring_in_force(v.id, p_day, v_today);
end $$;

select app.offer('public.pactora_sign_on_paper(uuid,uuid[],uuid,date)', 'authenticated');

create or replace function app.pactora_bring_in_force(p_contract_id uuid, p_day date, p_today date) returns void
language sql security definer set search_path = '' as $$
  update public.pactora_contracts set execution_date = p_day, effective_date = coalesce(effective_date, p_day),
    status = case when coalesce(effective_date, p_day) <= p_today then 'active' else 'signed' end
  where id = p_contract_id
$$;

create or replace function public.pactora_signed_elsewhere(p_contract_ids uuid[], p_day date, p_how text, p_attachment_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_scan constant text := (
    select file_name from public.pactora_attachments where id = p_attachment_id and kind = 'signed' and array[contract_id] = p_contract_ids);
  v_today date;
begin
  if not p_contract_ids <@ app.open_contracts(p_contract_ids, true) then
    raise exception 'You can''t change these contracts, or one of them no longer exists.' using errcode = '42501';
  elsif length(trim(coalesce(p_how, ''))) < 5 and v_scan is null then
    raise exception 'Say who signed, and where, or add the scan.' using errcode = 'PT422', detail = 'how';
  end if;
  for v in select * from public.pactora_contracts where id = any (p_contract_ids) order by id for no key update loop
    v_today := app.workspace_day(v.workspace_id);
    if p_day > v_today or p_day is null then
      raise exception 'Nobody can have signed on a day that is still to come.' using errcode = 'PT422', detail = 'day';
    end if;
    perform app.pactora_let_out(v.id, null);
    update public.pactora_parties set signing_status = 'signed', signed_at = p_day where contract_id = v.id and signing_status <> 'signed';
    perform app.happened(v, 'signed_elsewhere', array[v.owner_id], jsonb_build_object(
      'message', concat_ws(' · ', nullif(left(trim(p_how), 1000), ''), v_scan)));
    perform app.pactora_bring_in_force(v.id, p_day, v_today);
  end loop;
end $$;

select app.offer('public.pactora_signed_elsewhere(uuid[],date,text,uuid)', 'authenticated');

create or replace function app.pactora_guard_status() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_missing text;
begin
  if new.status = any ('{pending_approval,approved,pending_signature,signed}') then
    raise exception 'This follows from approvals and signatures, and can’t be set by hand.' using errcode = 'PT409', detail = 'status';
  elsif tg_op = 'INSERT' then return new;
  elsif new.status = 'renewed' then
    raise exception 'Say until when it goes on: renew it under “Renewals”.' using errcode = 'PT409', detail = 'renewed';
  elsif old.status = 'pending_signature' then
    raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
  elsif new.status = 'terminated' and old.status = any ('{draft,negotiation,pending_approval,approved,cancelled}') then
    raise exception 'Only a contract that was in force is terminated. Cancel this one.' using errcode = 'PT409', detail = 'status';
  elsif new.status = any ('{active,expired}') and old.status = any ('{draft,negotiation,pending_approval,approved,cancelled}') then
    -- Nor by way of a status from which it would go on.
    v_missing := coalesce(app.pactora_missing_approval(new),
      case when old.execution_date is null then 'Nobody has signed this contract here. Say who signed it where, or add the scan.' end);
    if v_missing is not null then raise exception '%', v_missing using errcode = 'PT409', detail = 'not_signed'; end if;
  end if;
  return new;
end $$;

create or replace function app.pactora_text(p_contract_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'title', c.title, 'is_personal', c.is_personal,
    -- From the moment it is sent: what people sign is what was approved.
    'is_locked', exists (select from public.inkseal_documents where id = c.agreement_id and status <> all ('{declined,voided,expired}'))
      or c.execution_date is not null or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed'),
    'variables', jsonb_build_object(
      'contract_title', c.title, 'contract_number', c.contract_number,
      'contract_value', app.write_money(c.value, c.currency, w.notation ->> 'number_format'),
      'effective_date', app.written_day(c.effective_date), 'expiration_date', app.written_day(c.expiration_date),
      'notice_period', c.notice_period_days || ' days', 'renewal_terms', c.renewal_terms,
      'jurisdiction', c.jurisdiction, 'governing_law', c.governing_law,
      'our_company', coalesce(ours.company, nullif(app.pactora_setting(c.workspace_id, 'general.orgName'), ''), ours.name, w.name), 'our_name', ours.name,
      'counterparty', coalesce(theirs.company, theirs.name), 'counterparty_name', theirs.name, 'counterparty_email', theirs.email),
    'recipients', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'email', coalesce(email, ''), 'role', 'signer', 'color',
        (array['#2563eb', '#059669', '#d97706', '#db2777', '#7c3aed'])[1 + (n - 1) % 5]) order by n), '[]')
      from (select *, row_number() over (order by sequence, created_at, id) as n from public.pactora_parties where contract_id = c.id) p))
  from public.pactora_contracts c join public.workspaces w on w.id = c.workspace_id
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role = 'our_company' order by sequence, created_at, id limit 1) ours on true
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role not in ('our_company', 'witness') order by sequence, created_at, id limit 1
  ) theirs on true
  where c.id = p_contract_id
$$;

create or replace function public.pactora_note_risk(p_contract_id uuid, p_revision int, p_text_revision int, p_risk int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_text_revision int;
begin
  -- Whoever is storing another text at this moment comes first.
  select content_revision into v_text_revision from public.scrivana_documents
  where record_table = 'pactora_contracts' and record_id = p_contract_id for share;
  update public.pactora_contracts set risk_score = p_risk, analyzed_at = now()
  where id = p_contract_id and revision = p_revision and v_text_revision is not distinct from p_text_revision;
  return found;
end $$;

select app.offer('public.pactora_note_risk(uuid,int,int,int)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

-- The day of the last signature is entered with the signatures.
revoke insert (execution_date), update (execution_date) on public.pactora_contracts from authenticated;
