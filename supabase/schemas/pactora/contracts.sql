-- What follows from a contract's columns, whoever wrote them.
create or replace function app.pactora_complete_contract() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.is_personal := new.is_personal or new.contract_type = 'employment';
  new.title := trim(new.title);
  if tg_op = 'INSERT' then
    new.contract_number := coalesce(nullif(trim(new.contract_number), ''), app.pactora_next_number(new.workspace_id));
    new.revision := 1;
    if new.renewal_notice_date is null then
      new.renewal_notice_date := new.expiration_date - new.notice_period_days;
    end if;
    return new;
  end if;
  -- Renewals, calendar and reminders go by the last day for notice, which moves with the term unless it is written itself.
  if new.renewal_notice_date is not distinct from old.renewal_notice_date
    and (new.expiration_date, new.notice_period_days) is distinct from (old.expiration_date, old.notice_period_days)
  then
    new.renewal_notice_date := new.expiration_date - new.notice_period_days;
  end if;
  -- What people approve and sign: another number means another contract.
  new.revision := greatest(new.revision, old.revision) + (app.pactora_terms(new) is distinct from app.pactora_terms(old))::int;
  new.updated_at := now();
  return new;
end $$;

create or replace function app.pactora_terms(p_contract public.pactora_contracts) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_array(p_contract.value, p_contract.currency, p_contract.effective_date, p_contract.expiration_date,
    p_contract.notice_period_days, p_contract.auto_renew, p_contract.renewal_terms, p_contract.jurisdiction, p_contract.governing_law)
$$;

-- Parties and text are part of what was approved, too.
create or replace function app.pactora_revise_contract(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts set revision = revision + 1 where id = any (p_ids)
$$;

create or replace function app.pactora_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_revise_contract(array[new.contract_id, old.contract_id]);
  return null;
end $$;

-- "PAC-017": counted by the database, and never one that somebody gave by hand.
create or replace function app.pactora_next_number(p_workspace_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_prefix constant text := coalesce(nullif(trim(app.pactora_setting(p_workspace_id, 'general.prefix')), ''), 'PAC');
  v_last int;
  v_number text;
begin
  loop
    insert into app.pactora_numbers as n (workspace_id) values (p_workspace_id)
    on conflict (workspace_id) do update set last = n.last + 1 returning last into v_last;
    v_number := v_prefix || '-' || lpad(v_last::text, greatest(3, length(v_last::text)), '0');
    exit when not exists (select from public.pactora_contracts where workspace_id = p_workspace_id and contract_number = v_number);
  end loop;
  return v_number;
end $$;

-- Tells once what became of contracts, however many a statement touches: their owners hear of it.
create or replace function app.pactora_tell_of_contracts() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  if tg_op = 'INSERT' then
    for v in select array_agg(n::public.pactora_contracts) as told, owner_id from new_rows n group by workspace_id, owner_id loop
      perform app.happened(v.told, 'created', array[v.owner_id]);
    end loop;
  elsif tg_op = 'DELETE' then
    for v in
      select array_agg(o::public.pactora_contracts) as told, owner_id from old_rows o
      where exists (select from public.workspaces where id = o.workspace_id) group by workspace_id, owner_id
    loop
      perform app.happened(v.told, 'deleted', array[v.owner_id], '{"place": "audit"}');
    end loop;
    -- Whoever reads what remains of the log may never have seen what somebody earned.
    update public.history h set details = '{}', record_title = 'Employment contract ' || coalesce(o.contract_number, '')
    from old_rows o where o.is_personal and h.record_id = o.id and h.record_table = 'pactora_contracts';
  else
    for v in
      select array_agg(n::public.pactora_contracts order by n.id) as told, n.owner_id, e.event, e.details
      from new_rows n join old_rows o using (id) cross join lateral (
        select case
            when n.status <> o.status then 'status_changed'
            when n.archived_at is not null and o.archived_at is null then 'archived'
            when n.archived_at is null and o.archived_at is not null then 'restored'
            else 'changed' end as event,
          case when n.status <> o.status then jsonb_build_object('from', o.status, 'to', n.status) else '{}' end || app.changes(
            o::public.pactora_contracts, n::public.pactora_contracts, 'title', 'description', 'contract_type', 'status', 'priority', 'department',
            'value', 'currency', 'effective_date', 'expiration_date', 'renewal_notice_date', 'notice_period_days', 'auto_renew', 'renewal_terms',
            'jurisdiction', 'governing_law', 'contract_number', 'owner_id', 'tags') as details) e
      where e.details -> 'changes' <> '{}' or e.event <> 'changed'
      group by n.workspace_id, n.owner_id, e.event, e.details
    loop
      -- Without changes to list, app.happened takes nothing to have happened.
      perform app.happened(v.told, v.event, array[v.owner_id], case v.details -> 'changes' when '{}' then v.details - 'changes' else v.details end);
    end loop;
  end if;
  return null;
end $$;
