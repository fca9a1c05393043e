-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_chain(p_contract public.pactora_contracts) returns public.pactora_approval_chains
language sql stable security definer set search_path = '' as $$
  select h from public.pactora_approval_chains h
  cross join lateral (select app.list(trigger_rules -> 'contract_types') as types,
    app.figure(trigger_rules -> 'min_value') as least_value, app.figure(trigger_rules -> 'min_risk_score') as least_risk) r
  where workspace_id = p_contract.workspace_id and is_active
    and jsonb_path_exists(steps, '$[*].approver_ids[*]')
    and (types = '[]' or types ? p_contract.contract_type)
    and (least_risk <= 0 or p_contract.analyzed_at is null or p_contract.risk_score >= least_risk)
    and (least_value = 0 or p_contract.value >= 0 and coalesce(p_contract.value * app.dealwright_rate(
      p_contract.workspace_id, p_contract.currency, app.dealwright_currency(p_contract.workspace_id), current_date) >= least_value, true))
  order by least_value desc, least_risk desc, types = '[]', created_at, id limit 1
$$;

create or replace function app.pactora_revise_contract(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts set revision = revision + 1, analyzed_at = null where id = any (p_ids)
$$;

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

create or replace function app.pactora_left_out(p_contract_id uuid, p_agreement_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select format('Every party has to be asked to sign, at the address that the contract has for them. Missing: %s.',
    string_agg(name, ', ' order by sequence, created_at, id))
  from public.pactora_parties p
  where contract_id = p_contract_id and p_agreement_id is not null and signing_status <> 'signed' and not exists (
    select from public.inkseal_signers s where document_id = p_agreement_id and s.role <> 'cc' and lower(trim(s.email)) = lower(trim(p.email)))
  having count(*) > 0
$$;

create or replace function app.pactora_follow_text(p_contract_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set revision = revision + asked.is_asked::int, analyzed_at = null,
    writers = case when auth.uid() <> all (writers) then writers || auth.uid() else writers end
  from (select exists (select from public.pactora_approvals a join public.pactora_contracts o on o.id = a.contract_id and o.revision = a.revision
    where o.id = p_contract_id) as is_asked) asked
  where id = p_contract_id and (is_asked or analyzed_at is not null or auth.uid() <> all (writers))
$$;
set check_function_bodies = on;
-- End of the functions.

-- What the analysis says, it alone writes.
revoke insert (risk_score, analyzed_at), update (risk_score, analyzed_at) on public.pactora_contracts from authenticated;
