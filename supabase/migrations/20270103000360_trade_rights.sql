-- What kept selling, stock and buying from being wrong only as long as nobody tried.

-- ---------------------------------------------------------------- who approves

-- A rate is typed with its document, so a rule also looks at what the amount is worth at the company's own.
create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(coalesce(greatest(p_total / p_rate, p_total / known.rate), p_total), 2)
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  where c.id = p_company_id
$$;

-- Puts a draft up for approval. Nobody approves what they wrote, or put up themselves.
create or replace function public.ledgra_ask_for_approval(p_kind text, p_id uuid) returns setof public.ledgra_approval_requests
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb;
  v_company uuid;
  v_amount numeric;
  v_rule public.ledgra_approval_rules;
  v_approvers uuid[];
  v_request uuid;
begin
  if p_kind not in ('bill', 'purchase_order') then
    raise exception 'There are no approvals for "%".', p_kind using errcode = '22023';
  end if;
  v_company := (app.document_row(p_kind, p_id) ->> 'company_id')::uuid;
  perform app.require_finance(v_company, 'purchases.edit');
  d := app.take_document(p_kind, p_id);
  if d ->> 'status' <> 'draft' then
    raise exception 'Only drafts are put up for approval.' using errcode = 'PT409';
  end if;
  v_amount := app.approval_amount(v_company, d ->> 'currency', (d ->> 'exchange_rate')::numeric, (d ->> 'total')::numeric);
  v_rule := app.approval_rule(v_company, p_kind, v_amount);
  v_approvers := array_remove(v_rule.approver_ids, auth.uid());
  if v_rule.id is null then
    raise exception 'No approval required.' using errcode = 'PT409';
  elsif v_approvers = '{}' then
    raise exception 'You are the only approver of “%”, so someone else has to put this up.', v_rule.name using errcode = 'PT409';
  end if;
  v_approvers := array_remove(v_approvers, (d ->> 'created_by')::uuid);
  if v_approvers = '{}' then
    raise exception 'Whoever wrote this is the only approver of “%”. Ask an administrator to post it, or to add an approver.', v_rule.name
      using errcode = 'PT409';
  end if;
  select id into v_request from public.ledgra_approval_requests where document_id = p_id and status in ('pending', 'approved');
  if v_request is null then
    insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode)
    values (v_company, v_rule.id, p_kind, p_id, v_amount, v_approvers, v_rule.mode) returning id into v_request;
  end if;
  return query select * from public.ledgra_approval_requests where id = v_request;
end $$;

-- A file from another program brings open bills too, and they are paid like any other.
create trigger require_approval_too before insert on public.ledgra_bills for each row
  when (new.status not in ('draft', 'void') and new.total > new.amount_paid) execute function app.require_approval('bill');

-- ---------------------------------------------------------------- accounts of open documents

-- What customers owe and what suppliers are owed follows from invoices and bills. A line that names their
-- account would change it beside them.
alter function app.post_parts(uuid, jsonb, jsonb) rename to post_named_parts;
create function app.post_parts(p_company_id uuid, p_entry jsonb, p_parts jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_owed constant uuid[] := array[app.posting_account(p_company_id, 'receivables'), app.posting_account(p_company_id, 'payables')];
  v_name text;
begin
  select a.name into v_name
  from jsonb_to_recordset(p_parts) x (step text, part text, amount numeric, account_id uuid)
  join app.postings p on p.step = x.step and p.part = x.part and p.purpose not in ('receivables', 'payables')
  join public.ledgra_accounts a on a.id = x.account_id
  where x.amount <> 0
    and x.step = any ('{invoice,credit_note,bill,retainer,vendor_credit,grn,sale,sale_return,transfer_out,transfer_in,adjustment,opening,landed_cost}')
    and x.account_id = any (v_owed)
    -- What was booked there before can still be taken back.
    and p_entry ->> 'source_step' is distinct from 'taken back'
  limit 1;
  if v_name is not null then
    raise exception '"%" holds what open invoices and bills come to. Choose another account for this.', v_name using errcode = '23514';
  end if;
  return app.post_named_parts(p_company_id, p_entry, p_parts);
end $$;

-- A bill of a cent could be called paid before it was ever posted.
create function app.post_first() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'Draft bills cannot be paid' using errcode = 'PT409', detail = 'status';
end $$;
create trigger post_first before update of status on public.ledgra_bills for each row
  when (old.status = 'draft' and new.status in ('partial', 'paid') and new.total > 0) execute function app.post_first();

-- ---------------------------------------------------------------- goods of another document

-- A receipt fills its own order, and so does a delivery. Lines of another one would be counted there while
-- this order's status, bills and approvals are looked at, and goods that nobody ordered pass every limit.
create function app.keep_to_own_order() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_wrong text;
begin
  if tg_table_name = 'ledgra_goods_receipts' then
    select coalesce(l.description, o.description, 'Line') into v_wrong
    from public.ledgra_goods_receipt_lines l left join public.ledgra_purchase_order_lines o on o.id = l.po_line_id
    where l.grn_id = new.id and l.received_quantity > 0 and o.po_id is distinct from new.po_id limit 1;
  elsif tg_table_name = 'ledgra_delivery_notes' then
    select coalesce(l.description, o.description, 'Line') into v_wrong
    from public.ledgra_delivery_note_lines l join public.ledgra_sales_order_lines o on o.id = l.sales_order_line_id
    where l.delivery_note_id = new.id and o.order_id is distinct from new.sales_order_id limit 1;
  else
    select coalesce(l.description, o.description, 'Line') into v_wrong
    from public.ledgra_sales_return_lines l join public.ledgra_invoice_lines o on o.id = l.original_invoice_line_id
    where l.return_id = new.id and o.invoice_id is distinct from new.original_invoice_id limit 1;
  end if;
  if v_wrong is not null then
    raise exception '“%” isn''t on the document that this is for.', v_wrong using errcode = '23514';
  end if;
  return new;
end $$;
create trigger keep_to_own_order before update of status on public.ledgra_goods_receipts for each row
  when (old.status = 'draft' and new.status = 'posted') execute function app.keep_to_own_order();
create trigger keep_to_own_order before update of status on public.ledgra_delivery_notes for each row
  when (old.status <> 'shipped' and new.status = 'shipped') execute function app.keep_to_own_order();
create trigger keep_to_own_order before update of status on public.ledgra_sales_returns for each row
  when (old.status = 'draft' and new.status = 'received') execute function app.keep_to_own_order();

-- ---------------------------------------------------------------- long texts

-- A text of megabytes is sent with every list that shows its record.
do $$
declare
  v_table regclass;
  v_texts text;
begin
  for v_table in
    select ('public.ledgra_' || name)::regclass from unnest('{contacts,items,warehouses,projects,salespersons,commission_plans,
      invoices,invoice_lines,invoice_payments,estimates,estimate_lines,sales_orders,sales_order_lines,delivery_notes,delivery_note_lines,
      packages,package_items,shipments,shipment_events,credit_notes,credit_note_lines,sales_returns,sales_return_lines,retainers,
      customer_statements,recurring_schedules,payment_reminder_settings,drop_shipments,credit_uses,purchase_orders,purchase_order_lines,
      bills,bill_lines,bill_payments,goods_receipts,goods_receipt_lines,vendor_credits,payment_runs,approval_rules,stock_transfers,
      stock_transfer_lines,inventory_adjustments,inventory_adjustment_lines,stock_counts,stock_count_lines,landed_costs}'::text[]) name
  loop
    select string_agg(format('coalesce(length(%I), 0)', attname), ' + ') into v_texts
    from pg_attribute where attrelid = v_table and attnum > 0 and not attisdropped and attgenerated = '' and atttypid = 'text'::regtype;
    continue when v_texts is null;
    execute format('alter table %s add constraint modest_texts check (%s <= 200000) not valid', v_table, v_texts);
  end loop;
end $$;

-- ---------------------------------------------------------------- documents that make themselves

alter table public.ledgra_recurring_schedules add constraint modest_interval check (interval_count <= 1000) not valid;

-- Everything since its first day is made at once, and a year typed wrongly is thousands of invoices.
create function app.begin_recently() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'Choose a next date within the last year: what was due since then is made at once.' using errcode = '23514';
end $$;
create trigger begin_recently before insert or update of next_date on public.ledgra_recurring_schedules for each row
  when (current_user = 'authenticated' and new.next_date < current_date - 366) execute function app.begin_recently();

-- The same as before when a schedule's day has come, but nothing that one of them holds keeps the others from running.
create or replace function public.ledgra_run_due_document(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.run_recurring_document(p_id);
  set constraints all immediate;
exception when data_exception or integrity_constraint_violation or sqlstate 'PT409' then
  update public.ledgra_recurring_schedules set last_error = sqlerrm where id = p_id;
  perform public.schedule_work('fiscora-recurring-document', jsonb_build_object('schedule_id', p_id, 'lane', company_id),
    now() + interval '1 day', p_id || ' ' || current_date + 1)
  from public.ledgra_recurring_schedules where id = p_id;
end $$;

-- ---------------------------------------------------------------- many lines at once

-- As many as any other request writes: everyone else waits for it.
create function app.require_modest_lines(p_count integer) returns void language plpgsql immutable set search_path = '' as $$
begin
  if p_count > 5000 then
    raise exception 'At most 5,000 lines can be posted at once.' using errcode = '22023';
  end if;
end $$;

-- Moves stock at its moving average and posts what that is worth, in one entry; null where nothing has value.
-- What it takes is written at its first version. The parts are kept in an array, which grows in place.
create or replace function app.move_stock(
  p_company_id uuid, p_kind text, p_entry jsonb, p_movements jsonb, p_allow_negative boolean default false, p_more jsonb default '[]'
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  m record;
  v_at public.ledgra_stock_locations;
  v_quantity numeric;
  v_cost numeric;
  v_value numeric;
  v_average numeric;
  v_parts jsonb[] := '{}';
  v_new uuid[] := '{}';
  v_items uuid[] := '{}';
  v_id uuid;
  v_entry uuid;
  v_moment constant timestamptz := coalesce((p_entry ->> 'date')::date + (now() at time zone 'utc')::time at time zone 'utc', now());
  v_digits int;
begin
  perform app.require_modest_lines(jsonb_array_length(p_movements));
  perform app.lock_books(p_company_id);
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = p_company_id;
  for m in
    select n, x.*, i.name, i.inventory_account_id, i.cogs_account_id, i.id as found, i.track_inventory
    from jsonb_array_elements(p_movements) with ordinality l (line, n)
    cross join lateral jsonb_to_record(l.line) x (item_id uuid, warehouse_id uuid, quantity_delta numeric, unit_cost numeric,
      override_unit_cost numeric, value_delta numeric, source_line_id uuid, description text, reference text, account_id uuid)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    order by n
  loop
    if m.found is null then raise exception 'item_id is required' using errcode = '23514', detail = 'item_required'; end if;
    continue when not m.track_inventory;
    if m.warehouse_id is null then
      raise exception 'warehouse_id is required' using errcode = '23514', detail = 'warehouse_required';
    elsif m.quantity_delta is null then
      raise exception 'quantity_delta must be a finite number' using errcode = '23514', detail = 'not_a_number';
    end if;
    insert into public.ledgra_stock_locations (company_id, item_id, warehouse_id) values (p_company_id, m.item_id, m.warehouse_id)
    on conflict (company_id, item_id, warehouse_id) do nothing;
    select * into v_at from public.ledgra_stock_locations
    where company_id = p_company_id and item_id = m.item_id and warehouse_id = m.warehouse_id for update;

    v_quantity := round(m.quantity_delta, 6);
    if v_quantity = 0 then
      v_cost := 0;
      v_value := round(coalesce(m.value_delta, 0), v_digits);
      if v_value = 0 then
        raise exception 'Movement with zero quantity must carry a non-zero value_delta' using errcode = '23514', detail = 'zero_quantity_without_revaluation';
      elsif v_at.quantity_on_hand <= 0 then
        raise exception 'Cannot revalue a balance with zero on hand' using errcode = '23514', detail = 'revaluation_requires_positive_qty';
      elsif v_at.quantity_on_hand * v_at.avg_cost + v_value < 0 then
        raise exception 'Revaluation would push inventory value below zero' using errcode = '23514', detail = 'revaluation_would_make_negative_value';
      end if;
      v_average := round((v_at.quantity_on_hand * v_at.avg_cost + v_value) / v_at.quantity_on_hand, 6);
    elsif v_quantity > 0 then
      v_cost := round(m.unit_cost, 6);
      if v_cost is null then
        raise exception 'Inbound movements require a unit_cost' using errcode = '23514', detail = 'inbound_needs_cost';
      elsif v_cost < 0 then
        raise exception 'unit_cost must be ≥ 0' using errcode = '23514', detail = 'negative_unit_cost';
      end if;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity > 0 then
        round((v_at.quantity_on_hand * v_at.avg_cost + v_quantity * v_cost) / (v_at.quantity_on_hand + v_quantity), 6) else 0 end;
    else
      if -v_quantity > v_at.quantity_on_hand and not p_allow_negative then
        raise exception 'Insufficient stock: requested %, on hand %', trim_scale(-v_quantity), trim_scale(v_at.quantity_on_hand)
          using errcode = 'PT409', detail = 'insufficient_stock', hint = m.name;
      end if;
      v_cost := case when m.override_unit_cost >= 0 then round(m.override_unit_cost, 6) else v_at.avg_cost end;
      v_value := round(v_quantity * v_cost, v_digits);
      v_average := case when v_at.quantity_on_hand + v_quantity > 0 then v_at.avg_cost else 0 end;
    end if;

    update public.ledgra_stock_locations set quantity_on_hand = quantity_on_hand + v_quantity, avg_cost = v_average,
      value = value + v_value, updated_at = now()
    where id = v_at.id returning * into v_at;
    insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
      quantity_delta, unit_cost, value_delta, running_quantity, running_avg_cost, description, reference)
    values (p_company_id, m.item_id, m.warehouse_id, v_moment, p_kind, (p_entry ->> 'source_id')::uuid, m.source_line_id,
      v_quantity, v_cost, v_value, v_at.quantity_on_hand, v_average, m.description, coalesce(m.reference, p_entry ->> 'reference'))
    returning id into v_id;
    v_new := v_new || v_id;
    v_items := v_items || m.item_id;
    v_parts := v_parts || jsonb_build_object('step', p_kind, 'part', 'inventory', 'amount', v_value, 'account_id', m.inventory_account_id);
    v_parts := v_parts || jsonb_build_object('step', p_kind, 'part', 'counter', 'amount', v_value, 'account_id',
      coalesce(m.account_id, case when p_kind in ('sale', 'sale_return') then m.cogs_account_id end));

    -- An empty or overdrawn location is worth nothing, whatever its movements were rounded to or issued at.
    if v_at.quantity_on_hand <= 0 and v_at.value <> 0 then
      update public.ledgra_stock_locations set value = 0 where id = v_at.id;
      insert into public.ledgra_stock_movements (company_id, item_id, warehouse_id, movement_date, source_type, source_id, source_line_id,
        quantity_delta, value_delta, running_quantity, running_avg_cost, description, reference)
      values (p_company_id, m.item_id, m.warehouse_id, v_moment, 'rest', (p_entry ->> 'source_id')::uuid, m.source_line_id,
        0, -v_at.value, v_at.quantity_on_hand, 0, 'Value left over', p_entry ->> 'reference')
      returning id into v_id;
      v_new := v_new || v_id;
      v_parts := v_parts || jsonb_build_object('step', 'rest', 'part', 'inventory', 'amount', -v_at.value, 'account_id', m.inventory_account_id);
      v_parts := v_parts || jsonb_build_object('step', 'rest', 'part', 'counter', 'amount', -v_at.value, 'account_id', m.cogs_account_id);
    end if;
  end loop;

  v_entry := app.post_parts(p_company_id, p_entry, p_more || to_jsonb(v_parts));
  update public.ledgra_stock_movements set journal_entry_id = v_entry where id = any (v_new);
  update public.ledgra_items i set quantity_on_hand = l.quantity,
    cost_price = case when l.quantity > 0 then greatest(l.value / l.quantity, 0) else i.cost_price end
  from (
    select item_id, sum(quantity_on_hand) as quantity, sum(value) as value from public.ledgra_stock_locations
    where item_id = any (v_items) group by item_id
  ) l where i.id = l.item_id;
  return v_entry;
end $$;

-- Corrects stock, with the caller's right checked before.
create or replace function app.post_adjustment(p_company_id uuid, p_header jsonb, p_lines jsonb, p_allow_negative boolean default false, p_must_post boolean default true)
returns public.ledgra_inventory_adjustments language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_inventory_adjustments;
  v_movements jsonb[] := '{}';
  v_account uuid;
  v_role text;
  l record;
begin
  perform app.require_modest_lines(jsonb_array_length(p_lines));
  perform app.lock_books(p_company_id);
  v.id := app.write_row('ledgra_inventory_adjustments', app.stock_header(p_company_id, p_header, '{adjustment_date,adjustment_number,description,
      notes,shrinkage_account_id,write_off_account_id,gain_account_id,revaluation_account_id}')
    || jsonb_build_object('adjustment_number', coalesce(nullif(trim(p_header ->> 'adjustment_number'), ''), app.next_number(p_company_id, 'inventory_adjustment', 'ADJ')),
      'reason', coalesce((select case when count(distinct x ->> 'reason') = 1 then min(x ->> 'reason') end from jsonb_array_elements(p_lines) x), 'other')));
  select * into strict v from public.ledgra_inventory_adjustments where id = v.id;
  for l in
    select n, x.*, i.name, i.cost_price, i.track_inventory, s.avg_cost, gen_random_uuid() as line_id
    from jsonb_array_elements(p_lines) with ordinality e (line, n)
    cross join lateral jsonb_to_record(e.line) x (item_id uuid, warehouse_id uuid, quantity_delta numeric, value_delta numeric,
      unit_cost_override numeric, reason text, description text)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
    left join public.ledgra_stock_locations s on s.item_id = x.item_id and s.warehouse_id = x.warehouse_id
    order by n
  loop
    if l.name is null then
      raise exception 'Line % is missing an item.', l.n using errcode = '23514';
    elsif l.warehouse_id is null then
      raise exception 'Line % is missing a warehouse.', l.n using errcode = '23514';
    elsif not l.track_inventory then
      raise exception '% is not a stocked item.', l.name using errcode = '23514';
    end if;
    l.reason := coalesce(l.reason, 'other');
    l.quantity_delta := case when l.reason = 'revaluation' then 0 else coalesce(l.quantity_delta, 0) end;
    v_role := app.adjustment_role(l.reason, l.quantity_delta);
    v_account := coalesce(case v_role when 'shrinkage' then v.shrinkage_account_id when 'write_off' then v.write_off_account_id
        when 'gain' then v.gain_account_id else v.revaluation_account_id end,
      app.default_account(p_company_id, v_role), case when v_role = 'write_off' then app.default_account(p_company_id, 'shrinkage') end);
    if v_account is null then
      raise exception 'Item "%" needs a "%" account — set it on the adjustment or in Default Accounts.', l.name, v_role using errcode = '23514';
    end if;
    insert into public.ledgra_inventory_adjustment_lines (id, company_id, adjustment_id, position, item_id, warehouse_id, quantity_delta,
      value_delta, unit_cost_override, reason, description)
    values (l.line_id, p_company_id, v.id, l.n - 1, l.item_id, l.warehouse_id, l.quantity_delta,
      case when l.reason = 'revaluation' then l.value_delta end, l.unit_cost_override, l.reason, l.description);
    -- What is found is worth what its like is worth there, else what it cost elsewhere.
    v_movements := v_movements || jsonb_build_object('item_id', l.item_id, 'warehouse_id', l.warehouse_id, 'quantity_delta', l.quantity_delta,
      'value_delta', case when l.reason = 'revaluation' then l.value_delta end, 'override_unit_cost', l.unit_cost_override,
      'unit_cost', coalesce(l.unit_cost_override, nullif(l.avg_cost, 0), l.cost_price), 'source_line_id', l.line_id,
      'account_id', v_account, 'description', l.description);
  end loop;
  if v_movements = '{}' then
    raise exception 'Add at least one line with item + warehouse before posting.' using errcode = '23514';
  end if;
  v.journal_entry_id := app.move_stock(p_company_id, 'adjustment', jsonb_build_object('date', v.adjustment_date,
      'description', concat('Inventory adjustment ', v.adjustment_number, ': ' || nullif(v.description, '')), 'reference', v.adjustment_number,
      'source_type', 'inventory_adjustment', 'source_id', v.id), to_jsonb(v_movements), p_allow_negative);
  if v.journal_entry_id is null and p_must_post then
    raise exception 'Nothing to post: no value-changing lines on this adjustment.' using errcode = '23514';
  end if;
  update public.ledgra_inventory_adjustments set journal_entry_id = v.journal_entry_id,
    total_value_delta = (select coalesce(sum(value_delta), 0) from public.ledgra_stock_movements where source_id = v.id)
  where id = v.id returning * into v;
  return v;
end $$;

-- ---------------------------------------------------------------- the logo on papers

-- Where the file at an address lies in the suite's own store, read exactly as storedPath.ts reads it: an address
-- that the two read differently would be judged by one file and open another.
create function app.stored_path(p_address text) returns text language sql immutable set search_path = '' as $$
  select coalesce(found[1], found[2])
  from regexp_match(p_address, '/(?:orvane-hub|orvane-storage)/([^?#]+)|//(?:orvane-hub|orvane-storage)\.[^/]+/([^?#]+)') found
$$;

create or replace function app.guard_document_file() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.file_url is not distinct from old.file_url then return new; end if;
  if not public.may_use_files(array[app.stored_path(new.file_url)]) then
    raise exception 'This file belongs to a company whose records are closed to you.' using errcode = '42501';
  end if;
  return new;
end $$;

-- A portal and every mailed paper open the logo past the rules of the file itself. So it is one that whoever
-- sets it may open too.
create function app.guard_logo() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_path constant text := app.stored_path(new.logo_url);
begin
  if v_path is not null and not public.may_use_files(array[v_path]) then
    raise exception 'This file isn''t yours to show.' using errcode = '42501';
  end if;
  return new;
end $$;
create trigger guard_logo before insert or update of logo_url on public.ledgra_companies for each row
  when (current_user = 'authenticated' and new.logo_url is not null) execute function app.guard_logo();

-- ---------------------------------------------------------------- who buys, and who sells

-- Bills that make themselves belong to those who buy. They stood under the rules of invoices.
do $$
declare
  v record;
  v_may constant text := 'company_id = any (case source_type when ''bill'' then (select app.my_finance_companies(''purchases.%1$s''))::uuid[]
    else (select app.my_finance_companies(''sales.%1$s''))::uuid[] end)';
begin
  for v in select * from (values ('read', 'view'), ('add', 'edit'), ('change', 'edit'), ('remove', 'edit')) p (policy, action) loop
    execute format('alter policy %I on public.ledgra_recurring_schedules %s (%s)', v.policy,
      case v.policy when 'add' then 'with check' else 'using' end, format(v_may, v.action));
  end loop;
end $$;

-- Everyone who sells shares the contacts, and payment runs pay to the account that stands there.
create function app.guard_paid_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not coalesce(new.company_id = any (app.my_finance_companies('purchases.edit')), false) then
    raise exception 'Where a contact is paid is changed by someone who may edit purchases.' using errcode = '42501';
  end if;
  return new;
end $$;
create trigger guard_paid_account before update on public.ledgra_contacts for each row
  when (current_user = 'authenticated'
    and (old.bank_account_number, old.bank_routing_number, old.bank_iban, old.bank_bic)
      is distinct from (new.bank_account_number, new.bank_routing_number, new.bank_iban, new.bank_bic))
  execute function app.guard_paid_account();

-- Whoever sells could set their own commission.
do $$
declare v_table text;
begin
  foreach v_table in array '{ledgra_commission_plans,ledgra_salespersons}'::text[] loop
    execute format('create policy posters_add on public.%I as restrictive for insert to authenticated
      with check (company_id = any ((select app.my_finance_companies(''sales.post''))::uuid[]))', v_table);
    execute format('create policy posters_change on public.%I as restrictive for update to authenticated
      using (company_id = any ((select app.my_finance_companies(''sales.post''))::uuid[]))', v_table);
    execute format('create policy posters_remove on public.%I as restrictive for delete to authenticated
      using (company_id = any ((select app.my_finance_companies(''sales.post''))::uuid[]))', v_table);
  end loop;
end $$;

-- ---------------------------------------------------------------- bills of received goods

create index on public.ledgra_stock_movements (source_line_id) where source_line_id is not null;

-- Goods that came with a receipt are taken off what is not yet billed, at what they were received for; what
-- the supplier charges beside that is a difference in price. Everything else is a cost of its own account.
create or replace function app.post_bill(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bills;
  l record;
  v_parts jsonb;
  -- Those of each line, kept apart: a list that is written anew for every line takes a minute for thousands.
  v_of_lines jsonb[] := '{}';
  v_receipts uuid[];
  v_order_line uuid;
  v_base numeric;
  v_open record;
  v_received numeric;
begin
  select * into strict v from public.ledgra_bills where id = p_id;
  for l in
    select b.*, coalesce(b.account_id, i.expense_account_id) as cost_account, r.input_account_id
    from public.ledgra_bill_lines b
    left join public.ledgra_items i on i.id = b.item_id
    left join public.ledgra_tax_rates r on r.id = b.tax_rate_id
    where b.bill_id = p_id order by b.position
  loop
    -- What the line's goods were received for, less what earlier bills have taken off, whether those named the
    -- receipt or the order.
    if l.goods_receipt_line_id is not null then
      v_receipts := array[l.goods_receipt_line_id];
      select po_line_id into v_order_line from public.ledgra_goods_receipt_lines where id = l.goods_receipt_line_id;
    else
      v_receipts := array(select id from public.ledgra_goods_receipt_lines where po_line_id = l.po_line_id);
      v_order_line := l.po_line_id;
    end if;
    select sum(m.quantity_delta) - coalesce(max(billed.quantity), 0) as quantity, sum(m.value_delta) - coalesce(max(billed.cost), 0) as value
    into v_open
    from (
      select sum(o.quantity) as quantity, sum(o.received_cost) as cost
      from public.ledgra_bill_lines o join public.ledgra_bills ob on ob.id = o.bill_id
      where (o.goods_receipt_line_id = any (v_receipts) or o.goods_receipt_line_id is null and o.po_line_id = v_order_line)
        and o.received_cost is not null and o.id <> l.id and ob.status <> 'void'
    ) billed
    join public.ledgra_stock_movements m on m.source_line_id = any (v_receipts) and m.source_type = 'grn';

    v_base := app.booked_part(v.company_id, coalesce(v.exchange_rate, 1), 0, l.amount);
    if v_open.quantity > 0 then
      v_received := case when l.quantity >= v_open.quantity then v_open.value else
        app.booked_part(v.company_id, 1, 0, v_open.value * l.quantity / v_open.quantity) end;
      update public.ledgra_bill_lines set received_cost = v_received where id = l.id;
      v_parts := case when v.exchange_rate is null then
          app.part('bill', 'received', v_received) || app.part('bill', 'variance', l.amount - v_received)
        else
          app.part('bill', 'received', l.amount, jsonb_build_object('base', v_received))
            || app.part('bill', 'variance', 0, jsonb_build_object('base', v_base - v_received)) end;
    else
      v_parts := app.part('bill', 'cost', l.amount, jsonb_build_object('account_id', l.cost_account, 'project_id', l.project_id));
    end if;
    v_of_lines := v_of_lines || (v_parts || app.part('bill', 'tax', l.tax_amount,
      jsonb_build_object('account_id', l.input_account_id, 'tax_rate_id', l.tax_rate_id)));
  end loop;
  select jsonb_agg(part order by n, m) into v_parts
  from unnest(v_of_lines) with ordinality x (parts, n) cross join jsonb_array_elements(parts) with ordinality y (part, m);
  if v_parts is null then
    v_parts := app.part('bill', 'cost', v.subtotal) || app.part('bill', 'tax', v.tax_total);
  end if;
  return app.post_parts(v.company_id, jsonb_build_object('date', v.issue_date, 'description', 'Bill ' || v.bill_number,
      'reference', v.bill_number, 'source_type', 'bill', 'source_id', v.id, 'currency', v.currency, 'exchange_rate', v.exchange_rate,
      'contact_id', v.contact_id),
    v_parts || app.part('bill', 'payable', v.total));
end $$;

-- ---------------------------------------------------------------- the portal

-- One document with its lines, for whom it is. An invoice counts as viewed from then on. A bill is the
-- supplier's own paper, and what was noted on it is for the house.
create or replace function public.ledgra_portal_paper(p_link_id uuid, p_kind text, p_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
  d record;
  k app.document_kinds;
  v jsonb;
  v_lines jsonb;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id;
  select * into d from app.portal_documents(l.contact_id, l.portal_type) x where x.kind = p_kind and x.id = p_id;
  if d.id is null then return null; end if;
  if p_kind = 'invoice' and d.status = 'sent' then perform app.move_document('invoice', p_id, 'viewed'); end if;
  select * into k from app.document_kinds where kind = p_kind;
  v := app.document_row(p_kind, p_id);
  execute format('select coalesce(jsonb_agg(jsonb_build_object(''description'', description, ''quantity'', quantity, ''unit_price'', unit_price,
      ''discount'', discount_amount, ''tax'', tax_amount, ''amount'', amount) order by position), ''[]'')
    from public.%I where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  perform app.log_portal(l.company_id, 'viewed', l.portal_type, l.identity_id, jsonb_build_object('document', p_kind, 'number', d.number));
  return to_jsonb(d) || jsonb_build_object('lines', v_lines, 'subtotal', v -> 'subtotal', 'tax_total', v -> 'tax_total',
    'notes', case when v ->> 'paid_before' is null and p_kind <> 'bill' then v -> 'notes' end, 'terms', v -> 'terms');
end $$;

-- ---------------------------------------------------------------- a payment that is sent twice

-- The same as before, but that a payment may come with an id of its own.
create or replace function app.record_payment(p_kind text, p_id uuid, p_payment jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_currency constant text := d ->> 'currency';
  v_amount constant numeric := round((p_payment ->> 'amount')::numeric, app.booked_digits(v_currency));
  v_date constant date := coalesce((p_payment ->> 'payment_date')::date, (now() at time zone 'utc')::date);
  v_account constant uuid := app.money_account(v_company, p_payment);
  v_rate constant numeric := case when d ->> 'exchange_rate' is not null then
    coalesce((p_payment ->> 'exchange_rate')::numeric, app.exchange_rate(v_company, v_currency, v_date), (d ->> 'exchange_rate')::numeric) end;
  v_parts constant jsonb := app.payment_parts(p_kind, d, v_amount);
  v_id constant uuid := coalesce((p_payment ->> 'id')::uuid, gen_random_uuid());
  v_entry uuid;
  v_is_known boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', 'ledgra_' || p_kind || '_payments') into v_is_known using v_id;
  if v_is_known then raise exception 'This payment is recorded already.' using errcode = 'PT409'; end if;
  if d ->> 'status' = 'draft' then
    perform app.move_document(p_kind, p_id, 'sent');
  end if;
  v_entry := app.post_parts(v_company, jsonb_build_object('date', v_date, 'description', format('Payment for %s %s', p_kind, d ->> 'number'),
      'reference', coalesce(nullif(p_payment ->> 'reference', ''), d ->> 'number'), 'source_type', p_kind || '_payment', 'source_id', v_id,
      'currency', v_currency, 'exchange_rate', v_rate, 'contact_id', d ->> 'contact_id'),
    v_parts || app.part(case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end, 'money', v_amount,
      jsonb_build_object('account_id', v_account)));
  perform app.write_row('ledgra_' || p_kind || '_payments', jsonb_build_object('id', v_id, 'company_id', v_company, p_kind || '_id', p_id,
    'amount', v_amount, 'payment_date', v_date, 'payment_method', nullif(trim(p_payment ->> 'payment_method'), ''),
    'reference', nullif(trim(p_payment ->> 'reference'), ''), 'notes', nullif(trim(p_payment ->> 'notes'), ''),
    'account_id', coalesce(v_account, app.posting_account(v_company, 'clearing')), 'exchange_rate', v_rate, 'journal_entry_id', v_entry));
  perform app.settle(p_kind, p_id);
  return v_id;
end $$;

-- An answer can get lost on its way, and who got none sends the payment again. Under its id it is recorded once.
create or replace function public.ledgra_record_payment(p_kind text, p_id uuid, p_payment jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_known jsonb;
begin
  if p_kind not in ('invoice', 'bill') then raise exception 'Only invoices and bills are paid.' using errcode = '22023'; end if;
  perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if p_payment ->> 'id' is not null then
    perform app.take_document(p_kind, p_id);
    execute format('select to_jsonb(p) from public.%I p where id = $1', 'ledgra_' || p_kind || '_payments') into v_known using (p_payment ->> 'id')::uuid;
  end if;
  if v_known is null then
    perform app.record_payment(p_kind, p_id, p_payment);
  elsif v_known ->> (p_kind || '_id') <> p_id::text or (v_known ->> 'amount')::numeric <> (p_payment ->> 'amount')::numeric then
    raise exception 'This payment is recorded already. Look at the payments, then record another one.' using errcode = 'PT409';
  end if;
  return app.document_row(p_kind, p_id);
end $$;
