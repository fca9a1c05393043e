-- Contracts come into force by no detour past their approvers, and imports tell currencies apart.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v record;
  v_count int := 0;
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in
    select r, n from jsonb_array_elements(p_rows) with ordinality e (r, n)
    where n not in (
      select n from jsonb_array_elements(p_rows) with ordinality e (r, n)
      join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
      where case when r ->> 'contract_number' <> '' then c.contract_number = r ->> 'contract_number'
        else (c.counterparty, c.effective_date, c.expiration_date, c.value, c.currency) is not distinct from
          (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', 'USD')) end)
    order by n
  loop
    perform public.pactora_draw_up(v.r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[v.n]),
      case when v.r ->> 'counterparty' is null then '[]' else jsonb_build_array(jsonb_build_object(
        'name', v.r ->> 'counterparty', 'company', v.r ->> 'counterparty', 'email', v.r ->> 'email')) end);
    v_count := v_count + 1;
  end loop;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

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
  v_missing := coalesce(app.pactora_missing_approval(v), app.pactora_missing_signer(v, p_agreement_id));
  if v_missing is not null then
    raise exception '%', v_missing using errcode = 'PT409', detail = 'not_approved';
  end if;
  if p_agreement_id is null or v.agreement_id is not distinct from p_agreement_id then return; end if;

  update public.pactora_contracts set agreement_id = p_agreement_id where id = v.id;
  update public.pactora_parties p set signer_id = s.id, signing_status = 'pending', signed_at = null, viewed_at = null
  from public.inkseal_signers s where p.contract_id = v.id and s.document_id = p_agreement_id and lower(trim(p.email)) = lower(s.email);
  -- Whoever signs is a party, also where they were only entered with the signatures.
  insert into public.pactora_parties (contract_id, name, email, role, sequence, signer_id)
  select v.id, name, email, 'counterparty', order_position + 1, id from public.inkseal_signers s
  where document_id = p_agreement_id and role <> 'cc' and not exists (select from public.pactora_parties where contract_id = v.id and signer_id = s.id);
end $$;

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
  elsif new.status = any ('{active,renewed,expired}') and old.status = any ('{draft,negotiation,pending_approval,approved,cancelled}') then
    -- Nor by way of a status from which it would go on.
    v_missing := app.pactora_missing_approval(new);
    if v_missing is not null then raise exception '%', v_missing using errcode = 'PT409', detail = 'not_approved'; end if;
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- A scan proves each signature that it shows, also while others are missing or the day of signing is taken back.
alter policy keep_scans on public.pactora_attachments using (kind <> 'signed' or contract_id in (
  select id from public.pactora_contracts where execution_date is null)
  and contract_id not in (select contract_id from public.pactora_parties where signing_status = 'signed'));
