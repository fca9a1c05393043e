-- Signatures on paper are entered by hand, with the scan that shows them. The log says who entered them.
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

-- Contracts that were signed neither here nor on a paper whose signatures are entered one by one. Whoever says so names who
-- signed where, or adds the scan, and the log keeps that with their name.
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

-- That somebody has read it, as they said.
create or replace function public.pactora_mark_viewed(p_party_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.pactora_parties set signing_status = 'viewed', viewed_at = now()
  where id = p_party_id and signing_status in ('pending', 'notified') and signer_id is null
    and contract_id = any (app.open_contracts(array[contract_id], true));
  if not found then raise exception 'Signing itself says who has seen this contract.' using errcode = '42501'; end if;
end $$;
select app.offer('public.pactora_mark_viewed(uuid)', 'authenticated');

-- A contract that came as a file is signed as that file.
create or replace function public.pactora_link_agreement(p_contract_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) or not exists (
    select from public.inkseal_documents a join public.pactora_contracts c using (workspace_id)
    where a.id = p_agreement_id and c.id = p_contract_id and a.status = 'draft' and app.is_own_agreement(a))
  then
    raise exception 'You can''t send this contract, or it no longer exists.' using errcode = '42501';
  end if;
  perform app.pactora_let_out(p_contract_id, p_agreement_id);
end $$;
select app.offer('public.pactora_link_agreement(uuid,uuid)', 'authenticated');
