-- Contracts are signed in Inkseal, or on paper with the scan as proof. Either way this lets them out, and nothing else does.
create or replace function app.pactora_let_out(p_contract_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_missing text;
begin
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  if v.status = any ('{signed,active,renewed,expired,terminated,cancelled}') then
    raise exception 'This contract is % already. Draw up a new one for what changes.', v.status using errcode = 'PT409', detail = 'signed';
  elsif v.agreement_id is distinct from p_agreement_id and exists (
    select from public.inkseal_documents where id = v.agreement_id and status = any ('{sent,pending,in_progress}'))
  then
    raise exception 'This contract is out to be signed. Withdraw it before you send it again.' using errcode = 'PT409', detail = 'out';
  elsif v.agreement_id is distinct from p_agreement_id and exists (select from public.inkseal_documents where id = p_agreement_id and status <> 'draft') then
    -- Its file is compared with what was approved while it goes out.
    raise exception 'This went out before it was the contract''s. Send the contract anew, from the contract itself.' using errcode = 'PT409', detail = 'out';
  end if;
  v_missing := coalesce(app.pactora_missing_approval(v), app.pactora_left_out(v.id, p_agreement_id), app.pactora_missing_signer(v, p_agreement_id));
  if v_missing is not null then
    raise exception '%', v_missing using errcode = 'PT409', detail = 'not_approved';
  end if;
  if p_agreement_id is null or v.agreement_id is not distinct from p_agreement_id then return; end if;

  update public.pactora_contracts set agreement_id = p_agreement_id where id = v.id;
  update public.pactora_parties p set signer_id = s.id, signing_status = 'pending', signed_at = null, viewed_at = null
  from public.inkseal_signers s where p.contract_id = v.id and s.document_id = p_agreement_id and s.role <> 'cc'
    and lower(trim(p.email)) = lower(trim(s.email));
  -- Whoever signs is a party, also where they were only entered with the signatures.
  insert into public.pactora_parties (contract_id, name, email, role, sequence, signer_id)
  select v.id, name, email, 'counterparty', order_position + 1, id from public.inkseal_signers s
  where document_id = p_agreement_id and role <> 'cc' and not exists (select from public.pactora_parties where contract_id = v.id and signer_id = s.id);
end $$;

-- Every party signs, at the address that was approved with the contract. A copy is no request, and on paper the scan shows who signed.
create or replace function app.pactora_left_out(p_contract_id uuid, p_agreement_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select format('Every party has to be asked to sign, at the address that the contract has for them. Missing: %s.',
    string_agg(name, ', ' order by sequence, created_at, id))
  from public.pactora_parties p
  where contract_id = p_contract_id and p_agreement_id is not null and signing_status <> 'signed' and not exists (
    select from public.inkseal_signers s where document_id = p_agreement_id and s.role <> 'cc' and lower(trim(s.email)) = lower(trim(p.email)))
  having count(*) > 0
$$;

-- Two of the company's own people sign what is worth more than the workspace says. Of a paper, its parties say who they were.
create or replace function app.pactora_missing_signer(p_contract public.pactora_contracts, p_agreement_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'Two people of your company have to sign a contract of this value.' || case when p_agreement_id is null then ' Enter both as its parties.' else '' end
  where app.pactora_setting(p_contract.workspace_id, 'perm.dualSignature') = 'true'
    and p_contract.value >= coalesce(app.whole(app.pactora_setting(p_contract.workspace_id, 'perm.dualSignatureFrom')), 0)
    and 2 > case when p_agreement_id is null then (
      select count(distinct lower(name)) from public.pactora_parties where contract_id = p_contract.id and role = 'our_company')
    else (
      select count(distinct lower(s.email)) from public.inkseal_signers s join auth.users u on lower(u.email) = lower(s.email)
      join public.workspace_members m on m.user_id = u.id and m.workspace_id = p_contract.workspace_id and m.role <> 'guest'
      where s.document_id = p_agreement_id and s.role <> 'cc') end
$$;

-- Asked once more when the agreement goes out: an approval may have lapsed since it was made.
create or replace function app.pactora_check_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_let_out(id, new.id) from public.pactora_contracts where agreement_id = new.id;
  return new;
end $$;

create or replace function app.pactora_follow_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_agreement constant public.inkseal_documents := coalesce(new, old);
  -- An agreement that is deleted asks nobody any more.
  v_status constant text := case tg_op when 'DELETE' then 'voided' else new.status end;
  v public.pactora_contracts;
  v_today date;
begin
  select * into v from public.pactora_contracts
  where agreement_id = v_agreement.id and exists (select from public.workspaces where id = v_agreement.workspace_id) for no key update;
  if v.id is null then return v_agreement; end if;
  v_today := app.workspace_day(v.workspace_id);
  if v_status = any ('{sent,pending,in_progress}') then
    update public.pactora_contracts set status = 'pending_signature' where id = v.id and status <> 'pending_signature';
  elsif v_status = 'completed' then
    update public.pactora_contracts set execution_date = v_today, effective_date = coalesce(effective_date, v_today),
      status = case when coalesce(effective_date, v_today) <= v_today then 'active' else 'signed' end
    where id = v.id;
  elsif v.status = 'pending_signature' then
    -- Declined, withdrawn or too late: it can be changed and sent again, and everybody signs anew.
    update public.pactora_parties set signing_status = 'pending', viewed_at = null, signed_at = null where contract_id = v.id;
    update public.pactora_contracts set status = case when app.pactora_missing_approval(v) is null then 'approved' else 'draft' end where id = v.id;
  end if;
  return v_agreement;
end $$;

create or replace function app.pactora_follow_signer() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.pactora_parties set
    signing_status = case new.status when 'completed' then 'signed' else new.status end,
    viewed_at = coalesce(viewed_at, case when new.status = 'viewed' then now() end),
    signed_at = case when new.status in ('signed', 'completed') then coalesce(signed_at, now()) end
  where signer_id = new.id and new.status = any ('{pending,notified,viewed,signed,completed,declined}');
  return null;
end $$;

-- What somebody is about to sign, or has signed, is between those who are named there, and says what it said.
create or replace function app.pactora_guard_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Somebody may be signing, or sending it, at this moment.
  perform from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id) for no key update;
  if exists (select from public.pactora_contracts c where id = coalesce(new.contract_id, old.contract_id) and (status = 'pending_signature'
    or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed')))
  then
    raise exception 'This contract is out to be signed, or signed: its parties stay as they are.' using errcode = 'PT409', detail = 'out';
  end if;
  return coalesce(new, old);
end $$;

-- Nor does another file take the place of the one that is signed. Of those that came after the day of signing, the wrong one may go.
create or replace function app.pactora_guard_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id) for no key update;
  if exists (
    select from public.pactora_contracts c where id = coalesce(new.contract_id, old.contract_id)
      and (status = 'pending_signature' or execution_date is not null
        or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed'))
      and case when tg_op = 'INSERT' then exists (select from public.pactora_attachments where contract_id = c.id and kind = 'contract')
        else coalesce((old.created_at at time zone app.workspace_zone(workspace_id))::date <= execution_date, true) end)
  then
    raise exception 'This contract is out to be signed, or signed: its file stays as it is.' using errcode = 'PT409', detail = 'out';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.pactora_guard_terms() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
end $$;

-- Statuses that approvers and signers have to give are not set by hand.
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
  elsif new.status in ('draft', 'negotiation') and old.execution_date is not null then
    raise exception 'This contract was signed. Draw up a new one for what changes.' using errcode = 'PT409', detail = 'signed';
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

-- The text, scans and decisions of what was signed can't be taken out one by one, nor by deleting the whole.
create or replace function app.pactora_guard_deletion() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.status = 'pending_signature' then
    raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
  elsif old.execution_date is not null and not old.workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins delete a contract that was signed. Archive it instead.' using errcode = '42501', detail = 'signed';
  end if;
  return old;
end $$;

-- What keeps a contract from going out; nothing where it may.
create or replace function public.contract_lacks_approval(p_contract_id uuid) returns text language sql stable set search_path = '' as $$
  select app.pactora_missing_approval(c) from public.pactora_contracts c where id = p_contract_id
$$;
select app.offer('public.contract_lacks_approval(uuid)', 'authenticated');

-- What was let out is what people sign: no other file takes its place before it is sent.
create or replace function app.pactora_hold_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.pactora_contracts where agreement_id = new.id) then
    raise exception 'This is signed as it was approved. Change the contract, and send it anew.' using errcode = 'PT409', detail = 'approved';
  end if;
  return new;
end $$;

create or replace function app.pactora_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(agreement_id, 'a contract in Pactora') from public.pactora_contracts
  where agreement_id = any (app.asked_ids(p_about -> 'agreements')) and execution_date is not null
$$;
