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
  if new.renewal_notice_date is not distinct from old.renewal_notice_date then
    if new.notice_period_days is distinct from old.notice_period_days then
      new.renewal_notice_date := new.expiration_date - new.notice_period_days;
    elsif new.expiration_date is distinct from old.expiration_date then
      new.renewal_notice_date := app.next_notice(old, new.expiration_date);
    end if;
  end if;
  -- A corrected end takes back what followed from the wrong one, or nobody would hear of the right one.
  if new.status = old.status and new.expiration_date is distinct from old.expiration_date and (
    new.status = 'expired' and coalesce(new.expiration_date >= app.workspace_day(new.workspace_id), true)
    or new.status = 'renewed' and new.expiration_date <= new.former_end)
  then
    new.status := 'active';
  end if;
  -- What people approve and sign: another number means another contract.
  new.revision := greatest(new.revision, old.revision) + (app.pactora_terms(new) is distinct from app.pactora_terms(old))::int;
  -- Where the former term ended matters until that day. It would be taken for the end of a later one.
  if new.status <> 'renewed' and new.former_end is not distinct from old.former_end then new.former_end := null; end if;
  new.updated_at := now();
  return new;
end $$;

create or replace function app.pactora_terms(p_contract public.pactora_contracts) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_array(p_contract.value, p_contract.currency, p_contract.effective_date, p_contract.expiration_date,
    p_contract.notice_period_days, p_contract.renewal_notice_date, p_contract.auto_renew, p_contract.renewal_terms, p_contract.jurisdiction, p_contract.governing_law)
$$;

-- For what else is part of what was approved.
create or replace function app.pactora_revise_contract(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts set revision = revision + 1, analyzed_at = null where id = any (p_ids)
$$;

create or replace function app.pactora_follow_parties() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_document_id constant uuid := (
  select id from public.scrivana_documents where record_table = 'pactora_contracts' and record_id = coalesce(new.contract_id, old.contract_id));
begin
  update public.pactora_contracts c set revision = revision + 1, counterparty = (
    select coalesce(nullif(company, ''), name) from public.pactora_parties
    where contract_id = c.id and role not in ('our_company', 'witness') order by sequence, created_at, id limit 1)
  where id = coalesce(new.contract_id, old.contract_id);
  if v_document_id is null then return null; end if;
  -- They are the recipients of the text, under the same ids, and get their fields there.
  if tg_op = 'INSERT' then
    perform public.add_scrivana_recipients(v_document_id, jsonb_build_array(r)) from (
      select jsonb_array_elements(app.pactora_text(new.contract_id) -> 'recipients') as r) p where r ->> 'id' = new.id::text;
    perform app.pactora_seat_parties(new.contract_id);
  elsif tg_op = 'UPDATE' then
    update public.scrivana_recipients set name = new.name, email = coalesce(new.email, '') where id = new.id;
  elsif exists (select from public.scrivana_recipients where id = old.id) then
    perform public.remove_scrivana_recipient(old.id);
  end if;
  perform app.refresh_texts('pactora_contracts', array[coalesce(new.contract_id, old.contract_id)]);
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

-- What is still being drawn up is concluded under the company's new name. What was approved, sent or signed keeps the one it had.
create or replace function app.pactora_rename_company() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.pactora_parties p set company = new.name
  from public.pactora_contracts c
  where c.id = p.contract_id and c.workspace_id = new.id and c.status in ('draft', 'negotiation') and p.role = 'our_company'
    and p.company = old.name and not exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed');
  return null;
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
            when n.status = 'pending_signature' and o.status <> n.status then 'sent'
            when n.execution_date is not null and o.execution_date is null and n.status <> o.status then 'signed'
            when o.status = 'pending_signature' and n.status <> o.status then 'not_signed'
            when n.expiration_date > o.expiration_date and n.former_end is not null then 'renewed'
            when n.status <> o.status then 'status_changed'
            when n.archived_at is not null and o.archived_at is null then 'archived'
            when n.archived_at is null and o.archived_at is not null then 'restored'
            else 'changed' end as event,
          case when n.status <> o.status then jsonb_build_object('from', o.status, 'to', n.status) else '{}' end
            || case when n.expiration_date > o.expiration_date and n.former_end is not null then jsonb_build_object(
              'notice', format('“%s” goes on until %s', n.title, app.written_day(n.expiration_date))) else '{}' end
            || jsonb_strip_nulls(jsonb_build_object('by', case when n.status = 'pending_signature' and auth.uid() is null then (
              select app.person_label(created_by) from public.inkseal_documents where id = n.agreement_id) end))
            || app.changes(o::public.pactora_contracts, n::public.pactora_contracts, 'title', 'description', 'contract_type', 'priority', 'department',
            'value', 'currency', 'effective_date', 'expiration_date', 'renewal_notice_date', 'notice_period_days', 'auto_renew', 'renewal_terms',
            'jurisdiction', 'governing_law', 'contract_number', 'owner_id', 'tags') as details) e
      where e.details -> 'changes' <> '{}' or e.event <> 'changed'
      group by n.workspace_id, n.owner_id, e.event, e.details
    loop
      -- Without changes to list, app.happened takes nothing to have happened.
      perform app.happened(v.told, v.event,
        -- Signing is told by the server, and whoever sent it knows. Approvals tell of themselves.
        case when v.event = 'sent'
          -- What renewed itself is told of in the morning, all at once.
          or v.event = 'renewed' and auth.uid() is null
          or v.event = 'status_changed' and (array[v.details ->> 'from', v.details ->> 'to'] && '{pending_approval,approved}'
          -- A term begins on the day that everybody knows.
          or v.details ->> 'to' = 'active' and v.details ->> 'from' in ('signed', 'renewed')) then '{}' else array[v.owner_id] end,
        case v.details -> 'changes' when '{}' then v.details - 'changes' else v.details end
          || case when v.event = 'status_changed' then (
            select jsonb_build_object('notice', format('“%s” is now %s', (v.told[1]).title, state), 'notices', '%s contracts are now ' || state)
            from (select case v.details ->> 'to' when 'draft' then 'back in draft' when 'negotiation' then 'being negotiated' else v.details ->> 'to' end as state) s)
          when v.event = 'changed' and v.details -> 'changes' ? 'owner_id' then jsonb_build_object(
            'notice', format('“%s” is yours to see to', (v.told[1]).title), 'notices', '%s contracts are yours to see to')
          else '{}' end);
    end loop;
  end if;
  return null;
end $$;

-- Has the rates of the day fetched for the currencies of the contracts, once a day.
create or replace function app.pactora_ask_rates(p_workspace_id uuid, p_base text) returns void language plpgsql security definer set search_path = '' as $$
declare v_used constant text[] := array(select distinct currency from public.pactora_contracts where workspace_id = p_workspace_id);
begin
  if not p_workspace_id = any (app.my_workspaces()) or v_used <@ array[p_base] then return; end if;
  perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', p_base, 'used', v_used), now(),
    format('contracts %s %s %s %s', p_workspace_id, p_base, array_length(v_used, 1), (now() at time zone 'UTC')::date));
end $$;

-- How many contracts there are and what they are worth, in the workspace's currency: what has no rate is named, and left out.
create or replace function public.pactora_figures(p_workspace_id uuid) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
  v_figures jsonb;
begin
  perform app.pactora_ask_rates(p_workspace_id, v_base);
  with groups as (
    select status, contract_type, currency, date_trunc('month', created_at)::date as month, count(*) as n, sum(value) as value,
      count(*) filter (where expiration_date between v_today and v_today + 30) as expiring,
      sum(value) filter (where expiration_date between v_today and v_today + 90) as ending_value
    from public.pactora_contracts where workspace_id = p_workspace_id and not is_archived group by 1, 2, 3, 4
  ), rates as (
    select currency, app.dealwright_rate(p_workspace_id, currency, v_base, v_today) as rate from (select distinct currency from groups) c
  ), worth as (
    select g.*, g.value * rate as worth, ending_value * rate as ending_worth from groups g join rates using (currency)
  )
  select jsonb_build_object(
    'currency', v_base, 'count', coalesce(sum(n), 0), 'value', coalesce(sum(worth), 0),
    'active', coalesce(sum(n) filter (where status in ('active', 'renewed')), 0),
    'active_value', coalesce(sum(worth) filter (where status in ('active', 'renewed')), 0),
    'expiring', coalesce(sum(expiring) filter (where status = 'active'), 0),
    'ending_value', coalesce(sum(ending_worth) filter (where status = 'active'), 0),
    'currencies', coalesce((select jsonb_agg(currency order by currency) from rates), '[]'),
    'missing', coalesce((select jsonb_agg(currency order by currency) from rates where rate is null and currency in (select currency from groups where value > 0)), '[]'),
    'statuses', coalesce((select jsonb_object_agg(status, s) from (
      select status, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by status) t), '{}'),
    'types', coalesce((select jsonb_object_agg(contract_type, s) from (
      select contract_type, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by contract_type) t), '{}'),
    'ends', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select date_trunc('month', expiration_date)::date as month, count(*) as n,
        coalesce(sum(c.value * (select rate from rates r where r.currency = c.currency)), 0) as value
      from public.pactora_contracts c
      where workspace_id = p_workspace_id and not is_archived and status in ('active', 'renewed', 'signed')
        and expiration_date >= date_trunc('month', v_today) and expiration_date < date_trunc('month', v_today) + interval '12 months'
      group by 1) t), '[]'),
    'months', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select month, sum(n) as n, coalesce(sum(worth), 0) as value from worth where month > v_today - interval '12 months' group by month) t), '[]'))
  into v_figures from worth;
  return v_figures;
end $$;
select app.offer('public.pactora_figures(uuid)', 'authenticated');

-- What waits in the app's places.
create or replace function public.pactora_counts(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'pendingApprovals', count(a.id), 'mine', count(*) filter (where a.approver_id = auth.uid()),
    'overdueObligations', (select count(*) from public.pactora_obligations
      where workspace_id = p_workspace_id and status not in ('completed', 'waived') and due_date < day),
    'expiringSoon', (select count(*) from public.pactora_contracts
      where workspace_id = p_workspace_id and status = 'active' and not is_archived and expiration_date between day and day + 30))
  from (select app.workspace_day(p_workspace_id) as day) today
  left join public.pactora_approvals a on a.status = 'pending' and a.contract_id in (select id from public.pactora_contracts where workspace_id = p_workspace_id)
  group by day
$$;
select app.offer('public.pactora_counts(uuid)', 'authenticated');

-- Contracts, templates and clauses whose names hold all words, eight of each.
create or replace function public.pactora_find(p_workspace_id uuid, p_words text[]) returns table (kind text, id uuid, title text, detail text)
language sql stable set search_path = '' as $$
  with sought as (select array(select '%' || regexp_replace(word, '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:20]) word) as words)
  (select 'contract', c.id, c.title, concat_ws(' · ', c.contract_number, c.counterparty) from public.pactora_contracts c, sought
    where c.workspace_id = p_workspace_id and not c.is_archived and concat_ws(' ', c.title, c.contract_number, c.counterparty) ilike all (words)
    order by c.updated_at desc, c.id limit 8)
  union all
  (select 'template', t.id, t.name, t.description from public.pactora_templates t, sought
    where t.workspace_id = p_workspace_id and t.name ilike all (words) order by t.name, t.id limit 8)
  union all
  (select 'clause', l.id, l.title, l.clause_type from public.pactora_clauses l, sought
    where l.workspace_id = p_workspace_id and l.title ilike all (words) order by l.title, l.id limit 8)
$$;
select app.offer('public.pactora_find(uuid,text[])', 'authenticated');

create or replace function public.pactora_find_texts(p_workspace_id uuid, p_words text[]) returns table (id uuid, title text, excerpt text)
language sql stable set search_path = '' as $$
  select d.record_id, d.title, app.excerpt(d.search_text, words)
  from public.scrivana_documents d, (select p_words[:20] offset 0) sought (words)
  where d.workspace_id = p_workspace_id and d.record_table = 'pactora_contracts' and app.has_words(d.search_text, words)
  order by d.updated_at desc, d.id limit 8
$$;
select app.offer('public.pactora_find_texts(uuid,text[])', 'authenticated');
