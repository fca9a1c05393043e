-- When a reopened deal had been closed: mostly, it is closed again on the same day.
alter table public.dealwright_deals add column former_closed_at timestamptz;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function ledgra_inventory_valuation(uuid);

drop function ledgra_check_books(uuid);

create or replace function app.dealwright_complete_deal() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_was constant text := case when tg_op = 'UPDATE' then old.outcome else 'open' end;
  v_is_moved boolean := true;
  v_stage public.dealwright_stages;
  v_last_id uuid;
  v_day date;
  v_rated text;
begin
  if tg_op = 'INSERT' then
    -- A file brings its own days; what somebody adds begins now.
    if new.is_imported then
      new.created_at := least(new.created_at, new.closed_at, now());
    elsif auth.uid() is not null then
      new.created_at := now();
    end if;
    new.stage_entered_at := least(greatest(coalesce(case when new.is_imported then new.stage_entered_at end, new.created_at), new.created_at), now());
    new.closed_rates := '{}';
    new.former_closed_at := null;
  else
    new.closed_rates := old.closed_rates;
    if not app.is_quiet() then
      new.former_closed_at := old.former_closed_at;
      new.created_at := old.created_at;
      new.stage_entered_at := old.stage_entered_at;
      new.closed_stage_id := old.closed_stage_id;
      new.closed_probability := old.closed_probability;
    end if;
    v_is_moved := new.stage_id <> old.stage_id;
  end if;

  if v_is_moved or new.pipeline_id <> old.pipeline_id then
    select * into v_stage from public.dealwright_stages where workspace_id = new.workspace_id and id in (
      -- Written without a connection, it may name a stage whose deals went on in another one meanwhile.
      new.stage_id, (select stage_id from public.dealwright_former_stages where id = new.stage_id and workspace_id = new.workspace_id))
    order by id = new.stage_id desc limit 1;
    if v_stage.id is null then
      raise exception 'This stage is no longer there. Choose another one.' using errcode = 'PT422';
    end if;
    new.stage_id := v_stage.id;
    new.pipeline_id := v_stage.pipeline_id;
  end if;
  v_last_id := app.dealwright_last_stage(new.pipeline_id);
  -- Whatever leads into the last stage wins the deal: left open there, it would count as still to be sold.
  if v_is_moved and new.stage_id = v_last_id and new.outcome = v_was and v_was <> 'won' and not app.is_quiet()
    and not (tg_op = 'INSERT' and new.is_imported)
    and exists (select from public.dealwright_stages where pipeline_id = new.pipeline_id and id <> v_last_id)
  then
    new.outcome := 'won';
  end if;

  if v_was = 'open' and new.outcome = 'open' then
    if tg_op = 'UPDATE' and v_is_moved and not app.is_quiet() then new.stage_entered_at := now(); end if;
  elsif v_was = 'open' then
    -- An import brings the stage in which it was closed there.
    new.closed_stage_id := case when tg_op = 'UPDATE' and not app.is_quiet() then old.stage_id else coalesce(new.closed_stage_id, new.stage_id) end;
    if tg_op = 'UPDATE' then new.closed_probability := old.probability; end if;
  elsif new.outcome <> v_was and new.outcome <> 'won' and not v_is_moved then
    -- Back to where it was closed, unless somebody chose another stage.
    select id into new.stage_id from public.dealwright_stages
    where pipeline_id = new.pipeline_id and (id <> v_last_id or id = old.stage_id)
    order by id <> v_last_id desc, id = coalesce(old.closed_stage_id, old.stage_id) desc, position desc, id desc limit 1;
  end if;
  if v_was <> 'open' and new.outcome = 'open' then
    -- The time between doesn't count.
    new.stage_entered_at := case when new.stage_id = old.closed_stage_id
      then least(old.stage_entered_at + greatest(now() - old.closed_at, '0'), now()) else now() end;
    new.probability := coalesce(old.closed_probability, case when new.probability = old.probability then 50 else new.probability end);
    new.closed_stage_id := null;
    new.closed_probability := null;
    new.former_closed_at := old.closed_at;
    new.closed_at := null;
    new.outcome_reason := null;
  elsif new.outcome <> v_was then
    new.closed_at := coalesce(new.closed_at, now());
    new.former_closed_at := null;
    -- Why it was lost is no reason for its being won.
    if v_was <> 'open' and new.outcome_reason is not distinct from old.outcome_reason then new.outcome_reason := null; end if;
    if not (tg_op = 'INSERT' and new.is_imported) then
      new.probability := case new.outcome when 'won' then 100 else 0 end;
      if new.outcome = 'won' then new.stage_id := v_last_id; end if;
    end if;
  end if;
  if new.contact_id is not null and (tg_op = 'INSERT' or new.contact_id is distinct from old.contact_id) then
    new.contact_id := app.dealwright_current('public.dealwright_contacts', new.contact_id, new.workspace_id);
  end if;
  new.outcome_when_deleted := case when new.deleted_at is null or tg_op = 'INSERT' then null
    when old.deleted_at is null then old.outcome else old.outcome_when_deleted end;

  if new.outcome = 'open' then
    new.closed_rate := null;
    new.closed_currency := null;
  else
    -- What a closed deal was worth stays, also for whoever reopens it for a correction, or returns to a former currency.
    new.closed_currency := app.dealwright_currency(new.workspace_id);
    if new.currency = new.closed_currency then
      new.closed_rate := 1;
    elsif tg_op = 'UPDATE' and old.closed_rate is not null
      and (old.currency, old.closed_currency, old.closed_at) is not distinct from (new.currency, new.closed_currency, new.closed_at) then
      new.closed_rate := old.closed_rate;
    else
      v_day := app.dealwright_day(new.workspace_id, new.closed_at);
      v_rated := concat_ws(' ', new.currency, new.closed_currency, v_day);
      new.closed_rate := coalesce((new.closed_rates ->> v_rated)::numeric,
        app.dealwright_rate(new.workspace_id, new.currency, new.closed_currency, v_day));
      if new.closed_rate is not null then new.closed_rates := new.closed_rates || jsonb_build_object(v_rated, new.closed_rate); end if;
    end if;
  end if;
  return new;
end $$;

create or replace function public.dealwright_undo_merge(p_merge_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_merge public.dealwright_merges;
  v public.dealwright_merge_changes;
  v_row text;
  v_now jsonb;
  v_columns text;
  v_later text;
begin
  select * into v_merge from public.dealwright_merges where id = p_merge_id for update;
  perform app.dealwright_require(v_merge.workspace_id, 'editor');
  if v_merge.undone_at is not null or not exists (select from public.dealwright_merge_changes where merge_id = p_merge_id) then
    raise exception 'This can’t be taken back any more.' using errcode = 'PT404';
  end if;
  -- What came back now would still count as part of the record into which all of it went later.
  select m.title into v_later from public.dealwright_merge_changes c
  join public.dealwright_merge_changes l on l.workspace_id = c.workspace_id and l.table_name = c.table_name and l.record = c.record and l.id > c.id and l.merge_id <> c.merge_id
    and exists (select from unnest(array['merged_into', 'deal_id', 'contact_id']) key where c.merged ? key and l.merged ? key)
  join public.dealwright_merges m on m.id = l.merge_id and m.undone_at is null
  where c.merge_id = p_merge_id order by l.id desc limit 1;
  if v_later is not null then
    raise exception 'This was merged into “%” later. Take that merge back first.', v_later using errcode = 'PT409';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in select * from public.dealwright_merge_changes where merge_id = p_merge_id order by id desc loop
    select string_agg(format('%I = ($1 ->> %L)::uuid', key, key), ' and ') into v_row from jsonb_object_keys(v.record) key;
    execute format('select to_jsonb(t) from public.%I t where %s', v.table_name, v_row) into v_now using v.record;
    if v.former is null then
      if v_now @> v.merged then execute format('delete from public.%I where %s', v.table_name, v_row) using v.record; end if;
      continue;
    end if;
    select string_agg(quote_ident(key), ', ') into v_columns from jsonb_each(v.merged) where value = v_now -> key;
    if v_columns is not null then
      execute format('update public.%1$I set (%2$s) = (select %2$s from jsonb_populate_record(null::public.%1$I, $2)) where %3$s',
        v.table_name, v_columns, v_row) using v.record, v.former;
    end if;
  end loop;
  -- Series of mails that ended with the merge go on.
  perform app.dealwright_wake_run(r.id, r.deal_id, greatest(r.due_at, now())) from public.dealwright_merge_changes c
  join public.dealwright_runs r on r.id = (c.record ->> 'id')::uuid and r.status = 'active'
  where c.merge_id = p_merge_id and c.table_name = 'dealwright_runs' and c.merged ->> 'status' = 'ended';
  perform app.dealwright_count_engagement((record ->> 'id')::uuid) from public.dealwright_merge_changes
  where merge_id = p_merge_id and table_name = 'dealwright_deals';
  update public.dealwright_merges set undone_at = now() where id = p_merge_id;
  perform set_config('app.is_quiet', '', true);
end $$;

select app.offer('public.dealwright_undo_merge(uuid)', 'authenticated');

create or replace function public.dealwright_act(p_key_id uuid, p_action text, p_body jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_key public.dealwright_api_keys;
  v_deal public.dealwright_deals;
  v_contact public.dealwright_contacts;
  v_stage_id uuid;
  v_owner_id uuid;
  v_at timestamptz;
  v_id uuid;
begin
  select * into v_key from public.dealwright_api_keys where id = p_key_id;
  -- Whoever made the key answers for what comes through it, as long as they are here.
  select user_id into v_owner_id from public.workspace_members where workspace_id = v_key.workspace_id and user_id = v_key.created_by;

  if p_body ? 'deal_id' then
    select * into v_deal from public.dealwright_deals
    where id = app.dealwright_current('public.dealwright_deals', (p_body ->> 'deal_id')::uuid, v_key.workspace_id)
      and workspace_id = v_key.workspace_id and deleted_at is null and (v_key.scopes = '{}' or pipeline_id::text = any (v_key.scopes)) for update;
    if v_deal.id is null then raise exception 'This key opens no such deal.' using errcode = 'PT404'; end if;
  end if;

  -- Pounds that were stored as euros would be noticed by nobody. Who fills in a form writes what they are used to.
  if not v_key.permissions ? 'form' and p_body ->> 'currency' <> coalesce(v_deal.currency, app.dealwright_currency(v_key.workspace_id)) then
    raise exception 'currency: This deal is in %, and a program can’t bring another one.', coalesce(v_deal.currency, app.dealwright_currency(v_key.workspace_id))
      using errcode = 'PT422';
  end if;

  case p_action
    when 'create_deal' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      perform app.dealwright_take_currency(v_key.workspace_id);
      select * into v_contact from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'contact_email'))
      order by created_at limit 1;
      insert into public.dealwright_deals (workspace_id, pipeline_id, stage_id, title, value, currency, priority, owner_id, contact_id, contact_name,
        contact_email, company_name, company_id, expected_close_date, notes, source_id, position)
      select v_key.workspace_id, s.pipeline_id, s.id, p_body ->> 'title', coalesce((p_body ->> 'value')::numeric, 0),
        coalesce(p_body ->> 'currency', app.dealwright_currency(v_key.workspace_id)), coalesce(p_body ->> 'priority', 'medium'), v_owner_id, v_contact.id,
        coalesce(p_body ->> 'contact_name', v_contact.name), coalesce(p_body ->> 'contact_email', v_contact.email),
        coalesce(p_body ->> 'company_name', v_contact.company), coalesce(p_body ->> 'company_id', v_contact.company_id),
        (p_body ->> 'expected_close_date')::date, p_body ->> 'notes',
        -- By its id, which stays when it is renamed, or its name.
        (select id from public.dealwright_sources
          where workspace_id = v_key.workspace_id and lower(trim(p_body ->> 'source')) in (id::text, lower(name)) limit 1),
        (select coalesce(max(position), 0) + 1 from public.dealwright_deals where stage_id = s.id)
      from public.dealwright_stages s where s.id = v_stage_id
      returning * into v_deal;
    when 'update_deal' then
      update public.dealwright_deals set
        title = coalesce(p_body ->> 'title', title), value = coalesce((p_body ->> 'value')::numeric, value),
        priority = coalesce(p_body ->> 'priority', priority), outcome = coalesce(p_body ->> 'outcome', outcome),
        notes = case when p_body ? 'notes' then p_body ->> 'notes' else notes end
      where id = v_deal.id returning * into v_deal;
    when 'move_deal_stage' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      update public.dealwright_deals set stage_id = v_stage_id where id = v_deal.id and stage_id <> v_stage_id;
      select * into v_deal from public.dealwright_deals where id = v_deal.id;
    when 'create_contact' then
      -- Sent twice, it is the same person.
      select id into v_id from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'email'))
      order by created_at limit 1;
      if v_id is not null then return jsonb_build_object('contact_id', v_id); end if;
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company, company_id)
      values (v_key.workspace_id, p_body ->> 'name', coalesce(trim(p_body ->> 'email'), ''), coalesce(p_body ->> 'phone', ''),
        coalesce(p_body ->> 'company', ''), p_body ->> 'company_id') returning id into v_id;
      return jsonb_build_object('contact_id', v_id);
    when 'log_activity' then
      v_at := coalesce((p_body ->> 'scheduled_at')::timestamptz, now());
      insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_key.workspace_id, v_deal.id, coalesce(p_body ->> 'type', 'note'), p_body ->> 'title', coalesce(p_body ->> 'description', ''),
        v_at, case when v_at <= now() then v_at end, v_owner_id) returning id into v_id;
      return jsonb_build_object('activity_id', v_id, 'deal_id', v_deal.id);
  end case;
  return jsonb_build_object('deal_id', v_deal.id, 'pipeline_id', v_deal.pipeline_id, 'stage_id', v_deal.stage_id, 'outcome', v_deal.outcome);
end $$;

select app.offer('public.dealwright_act(uuid,text,jsonb)', 'service_role');

create or replace function public.ledgra_post_bank_opening(p_bank_account_id uuid, p_date date, p_amount numeric) returns void
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_base text;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'accounting.post');
  perform app.lock_books(b.company_id);
  select base_currency into v_base from public.ledgra_companies where id = b.company_id;
  if coalesce(p_amount, 0) = 0 then
    raise exception 'An account that held nothing needs no opening balance.' using errcode = '23514';
  elsif app.entry_of(b.company_id, 'bank_opening', b.id) is not null then
    raise exception 'The opening balance of % is in the books already.', b.account_name using errcode = 'PT409';
  end if;
  perform app.post_entry(b.company_id, jsonb_build_object('date', p_date, 'description', 'Opening balance of ' || b.account_name,
      'source_type', 'bank_opening', 'source_id', b.id, 'currency', b.currency,
      'exchange_rate', case when b.currency <> v_base then app.known_rate(b.company_id, b.currency, p_date) end),
    jsonb_build_array(
      jsonb_build_object('account_id', b.account_id, case when p_amount > 0 then 'debit' else 'credit' end, abs(p_amount)),
      jsonb_build_object('account_id', app.default_account(b.company_id, 'opening_balance_equity'),
        case when p_amount > 0 then 'credit' else 'debit' end, abs(p_amount))));
  -- It is where the account began, unless someone entered what it holds: then its lines alone don't come to that.
  update public.ledgra_bank_accounts set balance = balance + p_amount where id = b.id and balance = app.sum_of_lines(b.id);
end $$;

select app.offer('public.ledgra_post_bank_opening(uuid,date,numeric)', 'authenticated');

create or replace function app.sum_of_lines(p_bank_account_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select coalesce(sum(app.signed_sum(txn_type, amount)), 0) from public.ledgra_bank_transactions
  where bank_account_id = p_bank_account_id and status <> 'excluded'
$$;

create or replace function app.take_bank_opening_back(p_entry_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_bank_accounts b set balance = b.balance - o.amount
  from (
    select e.source_id, l.account_id, sum(l.debit - l.credit) as amount
    from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id where e.id = p_entry_id group by 1, 2
  ) o
  where b.id = o.source_id and b.account_id = o.account_id and b.balance = o.amount + app.sum_of_lines(b.id) and not exists (
    select from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
    where s.bank_account_id = b.id and l.balance is not null)
$$;

create or replace function public.ledgra_billed_vendors(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(v order by total desc, name), '[]') from (
      select c.id as "contactId", c.name, nullif(trim(c.tax_id), '') as "taxId", sum(d.total) as total, sum(d.n) as bills
      from (
        select contact_id, total, 1 as n from app.reported_documents(p_company_id, 'bill', p_from, p_to) where status <> 'void'
        union all select contact_id, -total, 0 from app.voided_later(p_company_id, 'bill', p_from, p_to)
      ) d
      join public.ledgra_contacts c on c.id = d.contact_id and c.contact_type in ('vendor', 'both') group by c.id) v);
end $$;

select app.offer('public.ledgra_billed_vendors(uuid,date,date)', 'authenticated');

create or replace function public.ledgra_contact_revenue(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with documents as (
      select contact_id, total, paid, due, 0::numeric as bills, 0::numeric as expenses, 1 as n
      from app.reported_documents(p_company_id, 'invoice', p_from, p_to) where p_kind = 'income' and status not in ('void', 'cancelled')
      union all
      select contact_id, total, 0, 0, total, 0, 1
      from app.reported_documents(p_company_id, 'bill', p_from, p_to) where p_kind <> 'income' and status <> 'void'
      union all
      select contact_id, -total, 0, 0, case p_kind when 'income' then 0 else -total end, 0, 0
      from app.voided_later(p_company_id, case p_kind when 'income' then 'invoice' else 'bill' end, p_from, p_to)
      union all
      select contact_id, amount, 0, 0, 0, amount, 1
      from app.reported_expenses(p_company_id, p_from, p_to) where p_kind <> 'income' and status in ('approved', 'reimbursed')
    ), sums as (
      select coalesce(d.contact_id::text, '__none__') as "contactId", coalesce(c.name, 'Unassigned') as name, sum(n) as count,
        sum(total) as total, sum(paid) as paid, sum(due) as due, sum(bills) as "billTotal", sum(expenses) as "expenseTotal"
      from documents d left join public.ledgra_contacts c on c.id = d.contact_id group by 1, 2
    )
    select jsonb_build_object('rows', coalesce(jsonb_agg(s order by total desc, name, "contactId"), '[]'), 'grandTotal', coalesce(sum(total), 0))
    from sums s);
end $$;

select app.offer('public.ledgra_contact_revenue(uuid,text,date,date)', 'authenticated');

create or replace function public.ledgra_inventory_valuation(p_company_id uuid, p_day date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with stock as (
      select item_id, sum(quantity_on_hand) as quantity, sum(value) as value from public.ledgra_stock_locations
      where p_day is null and company_id = p_company_id group by 1
      union all
      select item_id, sum(quantity_delta), sum(value_delta) from public.ledgra_stock_movements
      where company_id = p_company_id and movement_date < (p_day + 1)::timestamp at time zone 'utc' group by 1
    ), valued as (
      select i.*, coalesce(s.quantity, 0) as quantity, coalesce(s.value, 0) as value,
        case when s.quantity > 0 then greatest(s.value / s.quantity, 0) else i.cost_price end as cost
      from public.ledgra_items i left join stock s on s.item_id = i.id
      where i.company_id = p_company_id and i.track_inventory and (i.is_active or s.quantity <> 0 or s.value <> 0)
    )
    select coalesce(jsonb_agg(r order by "valueCost" desc, name), '[]') from (
      select id, name, sku, quantity, cost as "unitCost", unit_price as "unitPrice", value as "valueCost",
        quantity * unit_price as "valueRetail", case when unit_price > 0 then (unit_price - cost) / unit_price * 100 else 0 end as margin,
        coalesce(quantity <= reorder_point, false) as "lowStock"
      from valued) r);
end $$;

select app.offer('public.ledgra_inventory_valuation(uuid,date)', 'authenticated');

create or replace function public.ledgra_check_books(p_company_id uuid, p_day date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with posted as materialized (
      select account_id, sum(debit) as debit, sum(credit) as credit from app.ledger_sums(p_company_id, null, p_day) group by 1
    ), stock as (
      select distinct coalesce(i.inventory_account_id, app.posting_account(p_company_id, 'inventory')) as id
      from public.ledgra_items i where i.company_id = p_company_id and i.track_inventory
    ), pairs as (
      select 1 as n, 'balance' as key, sum(debit) as booked, sum(credit) as expected, '{}'::uuid[] as account_ids from posted
      union all
      select 2, 'receivables', sum(debit - credit), app.documents_due(p_company_id, 'invoice', p_day), array_agg(account_id)
      from posted where account_id in (select app.control_accounts(p_company_id, 'invoice'))
      union all
      select 3, 'payables', sum(credit - debit), app.documents_due(p_company_id, 'bill', p_day), array_agg(account_id)
      from posted where account_id in (select app.control_accounts(p_company_id, 'bill'))
      union all
      select 4, 'inventory', sum(debit - credit), case when p_day is null
          then (select sum(value) from public.ledgra_stock_locations where company_id = p_company_id)
          else (select sum(value_delta) from public.ledgra_stock_movements
            where company_id = p_company_id and movement_date < (p_day + 1)::timestamp at time zone 'utc') end, array_agg(account_id)
      from posted where account_id in (select id from stock)
    )
    select jsonb_agg(jsonb_build_object('key', key, 'booked', coalesce(booked, 0), 'expected', coalesce(expected, 0),
      'account_ids', coalesce(account_ids, '{}')) order by n) from pairs);
end $$;

select app.offer('public.ledgra_check_books(uuid,date)', 'authenticated');

create or replace function app.voided_on(p_entry_id uuid) returns date language sql stable security definer set search_path = '' as $$
  select r.date from public.ledgra_journal_entries e join public.ledgra_journal_entries r on r.id = e.reversal_id where e.id = p_entry_id
$$;

create or replace function app.follow_entry() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.is_posted and not old.is_posted then perform app.write_bank_lines(new.id); end if;
  if new.reversal_id is not null and old.reversal_id is null then
    perform app.take_bank_lines_back(new.id, new.reversal_id);
    if new.source_type = 'bank_opening' then perform app.take_bank_opening_back(new.id); end if;
  end if;
  return null;
end $$;

create or replace function app.owed_moves(p_kind text, p_company_id uuid, p_to date default null, p_contact_id uuid default null)
returns table (document_id uuid, date date, sort int, what text, amount numeric)
language sql stable security definer set search_path = '' as $$
  with documents as materialized (
    select d.id, d.date, d.total, d.paid_before, case when d.status = 'void' then coalesce(app.voided_on(d.journal_entry_id), d.date) end as void_on
    from (
      select id, issue_date as date, total, paid_before, status, journal_entry_id from public.ledgra_invoices
      where p_kind = 'invoice' and company_id = p_company_id and status not in ('draft', 'cancelled') and (p_contact_id is null or contact_id = p_contact_id)
      union all
      select id, issue_date, total, paid_before, status, journal_entry_id from public.ledgra_bills
      where p_kind = 'bill' and company_id = p_company_id and status <> 'draft' and (p_contact_id is null or contact_id = p_contact_id)
    ) d
  ), settled as (
    select p.invoice_id as document_id, p.payment_date as date, 'payment' as what, p.amount, null::date as taken_back_on
    from public.ledgra_invoice_payments p where p_kind = 'invoice' and p.company_id = p_company_id
    union all
    select p.bill_id, p.payment_date, 'payment', p.amount, null
    from public.ledgra_bill_payments p where p_kind = 'bill' and p.company_id = p_company_id
    union all
    select coalesce(u.invoice_id, u.bill_id), u.date,
      case when u.vendor_credit_id is not null then 'vendor_credit' when u.retainer_id is not null then 'retainer' else 'credit_note' end, u.amount, null
    from public.ledgra_credit_uses u where u.company_id = p_company_id
    union all
    select coalesce(s.invoice_id, s.bill_id), s.date, s.what, s.amount, s.taken_back_on
    from public.ledgra_settled_before s where s.company_id = p_company_id
  ), moves (document_id, date, sort, what, amount) as (
    -- What was voided on its own day never was.
    select id, date, 0, p_kind, total from documents where void_on is distinct from date
    union all select id, void_on, 3, 'void', -total from documents where void_on <> date
    union all select id, date, 1, 'paid_before', -paid_before from documents where paid_before > 0
    union all select d.id, s.date, 2, s.what, -s.amount from settled s join documents d on d.id = s.document_id
    union all select d.id, s.taken_back_on, 3, 'taken_back', s.amount from settled s join documents d on d.id = s.document_id where s.taken_back_on is not null
  )
  select * from moves where p_to is null or date <= p_to
$$;

create or replace function app.documents_due(p_company_id uuid, p_kind text, p_day date) returns numeric
language sql stable security definer set search_path = '' as $$
  select case when p_day is null then (select sum(due) from app.reported_documents(p_company_id, p_kind))
    else (select sum(base_open) from app.owed_on(p_kind, p_company_id, p_day)) end
$$;

create or replace function app.reported_documents(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns table (
  id uuid, number text, contact_id uuid, date date, due_date date, status text, created_by uuid, entry_id uuid,
  rate numeric, digits int, total numeric, paid numeric, due numeric
) language sql stable security definer set search_path = '' as $$
  with documents as (
    select id, invoice_number as number, contact_id, issue_date, due_date, status, created_by, journal_entry_id,
      coalesce(exchange_rate, 1) as rate, total, amount_paid, amount_due
    from public.ledgra_invoices where p_kind = 'invoice' and company_id = p_company_id and status <> 'draft'
      and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
    union all
    select id, bill_number, contact_id, issue_date, due_date, status, created_by, journal_entry_id,
      coalesce(exchange_rate, 1), total, amount_paid, amount_due
    from public.ledgra_bills where p_kind = 'bill' and company_id = p_company_id and status <> 'draft'
      and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
  )
  select d.id, number, contact_id, issue_date, due_date,
    case when status = 'void' and app.voided_on(journal_entry_id) > p_to then case p_kind when 'bill' then 'awaiting_payment' else 'sent' end else status end,
    created_by, journal_entry_id, rate, c.digits,
    round(total / rate, c.digits), round(amount_paid / rate, c.digits),
    round((amount_paid + amount_due) / rate, c.digits) - round(amount_paid / rate, c.digits)
  from documents d, (select app.booked_digits(base_currency) as digits from public.ledgra_companies where id = p_company_id) c
$$;

create or replace function app.voided_later(p_company_id uuid, p_kind text, p_from date, p_to date)
returns table (id uuid, date date, contact_id uuid, total numeric) language sql stable security definer set search_path = '' as $$
  select d.id, d.date, d.contact_id, r.total from (
    select id, issue_date as date, contact_id, journal_entry_id from public.ledgra_invoices
    where p_kind = 'invoice' and company_id = p_company_id and status = 'void' and issue_date < p_from
    union all
    select id, issue_date, contact_id, journal_entry_id from public.ledgra_bills
    where p_kind = 'bill' and company_id = p_company_id and status = 'void' and issue_date < p_from
  ) d cross join lateral app.reported_documents(p_company_id, p_kind, d.date, d.date) r
  where r.id = d.id and app.voided_on(d.journal_entry_id) between p_from and coalesce(p_to, 'infinity')
$$;

create or replace function public.ledgra_aging(p_company_id uuid, p_kind text, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by total desc, "contactName"), '[]') from (
      select d.contact_id as "contactId", coalesce(c.name, 'Unassigned') as "contactName",
        coalesce(sum(o.base_open) filter (where late = 0), 0) as current,
        coalesce(sum(o.base_open) filter (where late between 1 and 30), 0) as days30,
        coalesce(sum(o.base_open) filter (where late between 31 and 60), 0) as days60,
        coalesce(sum(o.base_open) filter (where late between 61 and 90), 0) as days90,
        coalesce(sum(o.base_open) filter (where late > 90), 0) as over90,
        sum(o.base_open) as total
      from app.owed_on(p_kind, p_company_id, p_today) o
      join app.reported_documents(p_company_id, p_kind) d on d.id = o.id
      cross join lateral (select app.days_late(d.due_date, p_today) as late) l
      left join public.ledgra_contacts c on c.id = d.contact_id
      where o.base_open <> 0 group by 1, 2) r);
end $$;

select app.offer('public.ledgra_aging(uuid,text,date)', 'authenticated');

create or replace function public.ledgra_executive_summary(p_company_id uuid, p_year int, p_month int) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_start constant date := make_date(p_year, p_month, 1);
  v_end constant date := v_start + interval '1 month' - interval '1 day';
  v_prior constant date := v_start - interval '1 month';
  v_digits constant int := (select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_reports(p_company_id);
  return (
    with banks as materialized (
      select b.id, b.balance, r.rate from public.ledgra_bank_accounts b
      join (select currency, app.known_rate(p_company_id, currency, v_end) as rate from (
        select distinct currency from public.ledgra_bank_accounts where company_id = p_company_id) c) r using (currency)
      where b.company_id = p_company_id
    ), cash as materialized (
      select case when date > v_end then 'later' when date >= v_start then 'current' else 'prior' end as month,
        round(coalesce(sum(amount / rate) filter (where txn_type = 'credit'), 0), v_digits) as money_in,
        round(coalesce(sum(amount / rate) filter (where txn_type <> 'credit'), 0), v_digits) as money_out,
        sum(case txn_type when 'credit' then amount else -amount end / rate) as movement
      from public.ledgra_bank_transactions t join banks b on b.id = t.bank_account_id
      where t.status <> 'excluded' and date >= v_prior group by 1
    ), results as materialized (
      select case when month >= v_start then 'current' else 'prior' end as month,
        coalesce(sum(credit - debit) filter (where account_type = 'revenue'), 0) as income,
        coalesce(sum(debit - credit) filter (where account_type = 'expense'), 0) as expenses
      from app.ledger_sums(p_company_id, v_prior, v_end, '{month}') s
      join public.ledgra_accounts a on a.id = s.account_id and a.account_type in ('revenue', 'expense') group by 1
    ), documents as materialized (
      select kind, case when date >= v_start then 'current' else 'prior' end as month, count(*), sum(total) as total, sum(o.base_open) as due
      from (values ('invoice', v_prior, v_start - 1), ('invoice', v_start, v_end), ('bill', v_prior, v_start - 1), ('bill', v_start, v_end)) k (kind, first, last)
      cross join lateral app.reported_documents(p_company_id, kind, first, last) d
      left join lateral (select id, base_open from app.owed_on(kind, p_company_id, last)) o on o.id = d.id
      where status not in ('void', 'cancelled') group by 1, 2
    ), balance as (
      select coalesce(sum(balance / rate), 0) as now from banks
    ), closing as (
      select now - coalesce((select movement from cash where month = 'later'), 0) as current from balance
    )
    select jsonb_build_object('isEmpty', now = 0 and not exists (select from cash) and not exists (select from results)
      and not exists (select from documents)) || (
      select jsonb_object_agg(m.month, jsonb_build_object(
        'cashIn', coalesce(c.money_in, 0), 'cashOut', coalesce(c.money_out, 0), 'cashMovement', coalesce(c.money_in - c.money_out, 0),
        'closingBalance', round(closing.current
          - case m.month when 'prior' then coalesce((select movement from cash where month = 'current'), 0) else 0 end, v_digits),
        'income', coalesce(r.income, 0), 'expenses', coalesce(r.expenses, 0), 'profit', coalesce(r.income - r.expenses, 0),
        'arOutstanding', coalesce(i.due, 0), 'apOutstanding', coalesce(b.due, 0),
        'invoiceCount', coalesce(i.count, 0), 'invoiceTotal', coalesce(i.total, 0)))
      from (values ('current'), ('prior')) m (month)
      cross join closing
      left join cash c on c.month = m.month
      left join results r on r.month = m.month
      left join documents i on i.month = m.month and i.kind = 'invoice'
      left join documents b on b.month = m.month and b.kind = 'bill')
    from balance);
end $$;

select app.offer('public.ledgra_executive_summary(uuid,integer,integer)', 'authenticated');

create or replace function public.ledgra_report_documents(
  p_company_id uuid, p_kind text, p_from date default null, p_to date default null, p_where jsonb default '{}',
  p_today date default (now() at time zone 'utc')::date
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_by_line constant text := (select key from jsonb_object_keys(p_where) key where key in ('item_id', 'project_id', 'tax_rate_id') limit 1);
  v_id constant uuid := nullif(p_where ->> v_by_line, '');
  -- "cost" is whatever a project cost: bills, expenses and time.
  v_kind constant text := case p_kind when 'cost' then 'bill' else p_kind end;
begin
  perform app.require_reports(p_company_id);
  return (
    with found as (
      select case p_kind when 'invoice' then p_kind else 'bill' end as kind, d.id, d.number, d.date, d.status, d.contact_id, d.entry_id,
        case when p_where ? 'open' then o.base_open when v_by_line is null then d.total else l.amount end as amount
      from app.reported_documents(p_company_id, v_kind, p_from, p_to) d
      left join (
        select document_id, sum(amount) as amount from app.reported_lines(p_company_id, v_kind, p_from, p_to)
        where v_by_line is not null
          and case v_by_line when 'item_id' then item_id when 'project_id' then project_id else tax_rate_id end is not distinct from v_id
        group by 1
      ) l on l.document_id = d.id
      left join (select id, base_open from app.owed_on(v_kind, p_company_id, p_today) where p_where ? 'open') o on o.id = d.id
      where p_kind <> 'expense' and (v_by_line is null or l.document_id is not null)
        and (not p_where ? 'contact_id' or d.contact_id is not distinct from nullif(p_where ->> 'contact_id', '')::uuid)
        and (not p_where ? 'created_by' or d.created_by is not distinct from nullif(p_where ->> 'created_by', '')::uuid)
        and (not p_where ? 'valid' or d.status not in ('void', 'cancelled'))
        and (not p_where ? 'open' or o.base_open <> 0)
        and (not p_where ? 'late' or app.days_late(d.due_date, p_today) between (p_where -> 'late' ->> 0)::int and (p_where -> 'late' ->> 1)::int)
      union all
      select 'expense', id, description, date, status, contact_id, entry_id, amount
      from app.reported_expenses(p_company_id, p_from, p_to)
      where p_kind in ('expense', 'cost')
        and (not p_where ? 'category_account_id' or category_account_id is not distinct from nullif(p_where ->> 'category_account_id', '')::uuid)
        and (not p_where ? 'submitted_by' or submitted_by is not distinct from nullif(p_where ->> 'submitted_by', '')::uuid)
        and (not p_where ? 'project_id' or project_id is not distinct from nullif(p_where ->> 'project_id', '')::uuid)
      union all
      select 'time', id, coalesce(nullif(description, ''), 'Time'), date, approval_status, null, null, hours * rate
      from public.ledgra_time_entries
      where p_kind = 'cost' and company_id = p_company_id and project_id = v_id and not is_billable
        and (p_from is null or date >= p_from) and (p_to is null or date <= p_to)
    )
    select jsonb_build_object('total', coalesce(sum(f.amount), 0), 'documents', coalesce(jsonb_agg(jsonb_build_object(
      'kind', f.kind, 'id', f.id, 'number', f.number, 'date', f.date, 'status', f.status, 'name', c.name, 'entry_id', f.entry_id,
      'amount', f.amount) order by f.date desc, f.number desc), '[]'))
    from found f left join public.ledgra_contacts c on c.id = f.contact_id);
end $$;

select app.offer('public.ledgra_report_documents(uuid,text,date,date,jsonb,date)', 'authenticated');

create or replace function public.ledgra_tax_by_rate(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with lines as (
      select tax_rate_id, amount as out_base, tax as out_tax, 0::numeric as in_base, 0::numeric as in_tax
      from app.reported_lines(p_company_id, 'invoice', p_from, p_to) where status not in ('void', 'cancelled')
      union all
      select tax_rate_id, 0, 0, amount, tax from app.reported_lines(p_company_id, 'bill', p_from, p_to) where status <> 'void'
      union all
      -- What was voided after its own period is taken off in that of its voiding, as in the returns.
      select l.tax_rate_id, case kind when 'invoice' then -l.amount else 0 end, case kind when 'invoice' then -l.tax else 0 end,
        case kind when 'bill' then -l.amount else 0 end, case kind when 'bill' then -l.tax else 0 end
      from (values ('invoice'), ('bill')) k (kind)
      cross join lateral app.voided_later(p_company_id, kind, p_from, p_to) d
      cross join lateral app.reported_lines(p_company_id, kind, d.date, d.date) l where l.document_id = d.id
    )
    select coalesce(jsonb_agg(r order by "outputTax" desc, name), '[]') from (
      select l.tax_rate_id as id, coalesce(t.name, 'No Tax') as name, coalesce(t.rate, 0) as rate, t.region,
        sum(out_base) as "outputBase", sum(out_tax) as "outputTax", sum(in_base) as "inputBase", sum(in_tax) as "inputTax"
      from lines l left join public.ledgra_tax_rates t on t.id = l.tax_rate_id group by 1, 2, 3, 4) r);
end $$;

select app.offer('public.ledgra_tax_by_rate(uuid,date,date)', 'authenticated');

create or replace function app.tax_return_totals(p_company_id uuid, p_from date, p_to date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'sales_subtotal', coalesce(sum(round(subtotal / rate, digits)), 0),
    'tax_collected', coalesce(sum(round(tax_total / rate, digits)), 0),
    'invoice_count', coalesce(sum(n), 0)
  ) || (
    select case when count(*) > 0 then jsonb_build_object('late_entries', count(*)) else '{}' end
    from app.late_tax_entries(p_company_id, p_from, p_to) late (entry_id)
    where exists (select from public.ledgra_journal_lines where journal_entry_id = late.entry_id and account_id in (
      select account_id from app.booked_tax(p_company_id, p_from, p_to)))
  ) || (
    select jsonb_build_object('output_tax', output, 'input_tax', input, 'net_due', output - input) from (
      select coalesce(sum(amount) filter (where is_output), 0) as output, coalesce(sum(amount) filter (where not is_output), 0) as input
      from app.booked_tax(p_company_id, p_from, p_to)) booked
  )
  from (
    select d.n, d.n * i.subtotal as subtotal, d.n * i.tax_total as tax_total, coalesce(i.exchange_rate, 1) as rate,
      app.booked_digits(c.base_currency) as digits
    from (
      select id, 1 as n from app.reported_documents(p_company_id, 'invoice', p_from, p_to) where status in ('sent', 'viewed', 'partial', 'overdue', 'paid')
      union all select id, -1 from app.voided_later(p_company_id, 'invoice', p_from, p_to)
    ) d join public.ledgra_invoices i on i.id = d.id join public.ledgra_companies c on c.id = i.company_id
  ) invoices
$$;
set check_function_bodies = on;
-- End of the functions.
