-- Who approves contracts. How people are asked and decide stands in core/approvals.sql.

-- Whoever changed what is approved remains known, and doesn't approve it. What was approved has been read by two: from there on
-- only new changes need somebody else's eyes, or two people who both wrote once could never approve anything again.
create or replace function app.pactora_note_writer() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.revision > old.revision and app.approval_state('pactora_approvals', old.id, old.revision) = 'approved' then
    new.writers := '{}';
  end if;
  if auth.uid() is not null and auth.uid() <> all (new.writers) and (tg_op = 'INSERT' or new.revision > old.revision) then
    new.writers := new.writers || auth.uid();
  end if;
  return new;
end $$;

create or replace function app.pactora_approval_facts(p_contract_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('revision', revision, 'writers', to_jsonb(writers), 'people', jsonb_strip_nulls(jsonb_build_array(owner_id, created_by)))
  from public.pactora_contracts where id = p_contract_id
$$;

create or replace function app.pactora_follow_approval(p_contract_id uuid, p_state text) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set status = case p_state
    when 'pending' then 'pending_approval' when 'approved' then 'approved'
    else case when exists (select from public.pactora_negotiation_rounds where contract_id = c.id) then 'negotiation' else 'draft' end end
  where id = p_contract_id and status = any (case when p_state in ('pending', 'approved')
    then '{draft,negotiation,pending_approval,approved}' else '{pending_approval,approved}' end::text[])
$$;

-- What changes before it is signed has to be approved anew. What is in force stays approved as it was signed.
create or replace function app.pactora_lapse() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.lapse_approvals('pactora_approvals', new.id, old.revision);
  return null;
end $$;

-- The strictest route that is laid out for a contract: the one for the highest value and risk. Where no rate is known, a
-- contract counts as worth enough, and as risky enough until it was analysed.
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

-- A number in a JSON value, or 0.
create or replace function app.figure(p_value jsonb) returns numeric language sql immutable set search_path = '' as $$
  select case when jsonb_typeof(p_value) = 'number' then p_value::text::numeric else 0 end
$$;

-- Asks those whom the workspace's route names, and after them whoever is chosen here.
create or replace function public.ask_contract_approval(p_contract_id uuid, p_approver_ids uuid[] default '{}', p_due_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_chain public.pactora_approval_chains;
  v_by_hand constant jsonb := jsonb_build_array(jsonb_build_object('approval_type', 'all', 'approver_ids', to_jsonb(p_approver_ids)));
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'Only those who may change this contract ask for its approval.' using errcode = '42501';
  end if;
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  if v.status <> all ('{draft,negotiation,pending_approval,approved}') then
    raise exception 'This contract needs no approval any more.' using errcode = 'PT409', detail = 'status';
  end if;
  v_chain := app.pactora_chain(v);
  if v_chain.id is null and coalesce(p_approver_ids, '{}') = '{}' then
    raise exception 'Choose who shall approve this contract.' using errcode = 'PT422';
  end if;
  if app.approval_state('pactora_approvals', v.id, v.revision) is distinct from 'pending' then
    -- Who opened it before it was ready has to look again.
    update public.pactora_contracts set revision = revision + 1 where id = v.id;
  end if;
  perform app.ask_approval('pactora_approvals', v.id, coalesce(v_chain.steps, '[]') || case when p_approver_ids <> '{}' then v_by_hand else '[]' end,
    v_chain.id is not null, jsonb_build_object('chain_id', v_chain.id, 'due_date', p_due_date));
end $$;
select app.offer('public.ask_contract_approval(uuid,uuid[],date)', 'authenticated');

-- The route that a contract will take, for whoever is about to ask.
create or replace function public.contract_route(p_contract_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('name', h.name, 'steps', h.steps)
  from public.pactora_contracts c cross join lateral app.pactora_chain(c) h
  where c.id = any (app.open_contracts(array[p_contract_id])) and h.id is not null
$$;
select app.offer('public.contract_route(uuid)', 'authenticated');

-- Why a contract may not be signed yet, in words for people; null where nothing is missing.
create or replace function app.pactora_missing_approval(p_contract public.pactora_contracts) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v_state constant text := app.approval_state('pactora_approvals', p_contract.id, p_contract.revision);
  v_chain constant public.pactora_approval_chains := app.pactora_chain(p_contract);
begin
  return case
    when v_state = 'pending' then 'Not everyone who was asked has approved this contract.'
    when v_state = 'rejected' then 'Somebody who was asked has not approved this contract.'
    -- Its type may have changed since, or the workspace's routes.
    when v_chain.id is not null and not (v_state = 'approved' and exists (select from public.pactora_approvals
      where contract_id = p_contract.id and revision = p_contract.revision and chain_id = v_chain.id and status = 'approved'))
      then format('Nobody has approved this contract yet: it goes by “%s”.', v_chain.name)
    when v_state = 'approved' or app.pactora_setting(p_contract.workspace_id, 'perm.requireApprovalForExecution') <> 'true' then null
    -- Whoever works alone has nobody to ask.
    when exists (select from public.workspace_members where workspace_id = p_contract.workspace_id and role <> 'guest'
      and user_id is distinct from coalesce(auth.uid(), p_contract.created_by)) then 'Nobody has approved this contract yet.' end;
end $$;

-- How many requests stand where, of all that the caller may see.
create or replace function public.contract_approval_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('total', count(*), 'pending', count(*) filter (where a.status = 'pending'),
    'approved', count(*) filter (where a.status = 'approved'), 'rejected', count(*) filter (where a.status = 'rejected'),
    'changes_requested', count(*) filter (where a.status = 'changes_requested'),
    'my_pending', count(*) filter (where a.status = 'pending' and a.approver_id = auth.uid()))
  from public.pactora_contracts c join public.pactora_approvals a on a.contract_id = c.id where c.workspace_id = p_workspace_id
$$;
select app.offer('public.contract_approval_figures(uuid)', 'authenticated');

-- A contract that came as a file is approved as that file.
create or replace function app.pactora_follow_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_revise_contract(array[coalesce(new.contract_id, old.contract_id)]);
  return null;
end $$;
