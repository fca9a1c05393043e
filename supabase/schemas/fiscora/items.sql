-- What lines sold come to: their revenue, by account, and their tax. Without lines, the document's totals.
create or replace function app.sales_parts(p_step text, p_name text, p_lines jsonb, p_subtotal numeric, p_tax numeric) returns jsonb
language sql stable security definer set search_path = '' as $$
  with lines as (
    select n, l.*, i.income_account_id, r.output_account_id
    from jsonb_array_elements(coalesce(p_lines, '[]')) with ordinality x (line, n)
    cross join lateral jsonb_populate_record(null::app.document_line, x.line) l
    left join public.ledgra_items i on i.id = l.item_id
    left join public.ledgra_tax_rates r on r.id = l.tax_rate_id
  ), parts as (
    select 1 as sort, n, 'revenue' as part, amount, coalesce(account_id, income_account_id) as account_id, project_id,
      null::uuid as tax_rate_id, p_name as description from lines
    union all
    select 2, n, 'tax', tax_amount, output_account_id, null, tax_rate_id, 'Sales tax — ' || p_name from lines
    union all
    select 1, 0, 'revenue', p_subtotal, null, null, null, p_name where not exists (select from lines)
    union all
    select 2, 0, 'tax', p_tax, null, null, null, 'Sales tax — ' || p_name where not exists (select from lines)
  )
  select jsonb_agg(to_jsonb(parts) || jsonb_build_object('step', p_step) order by sort, n) from parts
$$;

-- The lines of a document as a further one takes them over, each for the quantity that is still open. A tax
-- that was typed goes along in proportion; the rest is worked out again.
create or replace function app.open_lines(p_kind text, p_id uuid, p_to text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_digits constant int := app.booked_digits(app.document_row(p_kind, p_id) ->> 'currency');
  v_lines jsonb;
begin
  select * into k from app.document_kinds where kind = p_kind;
  execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  return (
    select jsonb_agg(jsonb_build_object('item_id', l -> 'item_id', 'description', coalesce(nullif(trim(l ->> 'description'), ''), i.name, 'Item'),
        'quantity', o.quantity, 'unit_price', l -> 'unit_price', 'discount_percent', coalesce(l -> 'discount_percent', l -> 'discount_pct'),
        'discount_amount', round((l ->> 'discount_amount')::numeric * o.quantity / (l ->> 'quantity')::numeric, v_digits),
        'tax_rate_id', l -> 'tax_rate_id', 'tax_amount', round((l ->> 'tax_amount')::numeric * o.quantity / (l ->> 'quantity')::numeric, v_digits),
        'account_id', l -> 'account_id', 'project_id', l -> 'project_id')
      || case p_to when 'bill' then jsonb_build_object('po_line_id', l -> 'id') else '{}' end order by n)
    from jsonb_array_elements(v_lines) with ordinality x (l, n)
    left join public.ledgra_items i on i.id = (l ->> 'item_id')::uuid
    cross join lateral (select (l ->> 'quantity')::numeric - case p_kind
      -- What its delivery notes have billed isn't billed with the order again.
      when 'sales_order' then (
        select coalesce(sum(d.quantity), 0) from public.ledgra_delivery_note_lines d
        join public.ledgra_delivery_notes n on n.id = d.delivery_note_id join public.ledgra_invoices v on v.id = n.invoice_id
        where d.sales_order_line_id = (l ->> 'id')::uuid and v.status not in ('void', 'cancelled'))
      -- Goods are billed as they come; what is never received counts as it was ordered.
      when 'purchase_order' then case when i.track_inventory then greatest((l ->> 'quantity')::numeric - (l ->> 'quantity_received')::numeric, 0) else 0 end + (
        select coalesce(sum(b.quantity), 0) from public.ledgra_bill_lines b join public.ledgra_bills v on v.id = b.bill_id
        where b.po_line_id = (l ->> 'id')::uuid and v.status <> 'void')
      else 0 end as quantity) o
    where o.quantity > 0);
end $$;

create or replace function app.guard_item() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.ledgra_stock_locations where item_id = old.id and (quantity_on_hand <> 0 or value <> 0)) then return new; end if;
  if not new.track_inventory then
    raise exception '"%" is in stock, so it stays tracked.', old.name using errcode = 'PT409';
  end if;
  new.cost_price := old.cost_price;
  return new;
end $$;

-- What is in stock is worth what its movements were: the inventory accounts hold the same.
create or replace function public.ledgra_inventory_valuation(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by "valueCost" desc, name), '[]') from (
      select i.id, i.name, i.sku, i.quantity_on_hand as quantity, i.cost_price as "unitCost", i.unit_price as "unitPrice",
        coalesce(s.value, i.quantity_on_hand * i.cost_price) as "valueCost", i.quantity_on_hand * i.unit_price as "valueRetail",
        case when i.unit_price > 0 then (i.unit_price - i.cost_price) / i.unit_price * 100 else 0 end as margin,
        coalesce(i.quantity_on_hand <= i.reorder_point, false) as "lowStock"
      from public.ledgra_items i
      left join (select item_id, sum(value) as value from public.ledgra_stock_locations where company_id = p_company_id group by 1) s
        on s.item_id = i.id
      where i.company_id = p_company_id and i.is_active and i.track_inventory) r);
end $$;
select app.offer('public.ledgra_inventory_valuation(uuid)', 'authenticated');

create or replace function public.ledgra_check_books(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with posted as materialized (
      select account_id, sum(debit) as debit, sum(credit) as credit from app.ledger_sums(p_company_id) group by 1
    ), stock as (
      select distinct coalesce(i.inventory_account_id, app.posting_account(p_company_id, 'inventory')) as id
      from public.ledgra_items i where i.company_id = p_company_id and i.track_inventory
    ), pairs as (
      select 1 as n, 'balance' as key, sum(debit) as booked, sum(credit) as expected, '{}'::uuid[] as account_ids from posted
      union all
      select 2, 'receivables', sum(debit - credit),
        (select sum(due) from app.reported_documents(p_company_id, 'invoice')), array_agg(account_id)
      from posted where account_id in (select app.control_accounts(p_company_id, 'invoice'))
      union all
      select 3, 'payables', sum(credit - debit),
        (select sum(due) from app.reported_documents(p_company_id, 'bill')), array_agg(account_id)
      from posted where account_id in (select app.control_accounts(p_company_id, 'bill'))
      union all
      select 4, 'inventory', sum(debit - credit),
        (select sum(value) from public.ledgra_stock_locations where company_id = p_company_id), array_agg(account_id)
      from posted where account_id in (select id from stock)
    )
    select jsonb_agg(jsonb_build_object('key', key, 'booked', coalesce(booked, 0), 'expected', coalesce(expected, 0),
      'account_ids', coalesce(account_ids, '{}')) order by n) from pairs);
end $$;
select app.offer('public.ledgra_check_books(uuid)', 'authenticated');

-- What is in stock leaves the account that it came to.
create or replace function app.keep_inventory_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_default constant uuid := app.posting_account(new.company_id, 'inventory');
begin
  if coalesce(new.inventory_account_id, v_default) is distinct from coalesce(old.inventory_account_id, v_default)
    and exists (select from public.ledgra_stock_locations where item_id = new.id and value <> 0)
  then
    raise exception '"%" is in stock, so its inventory account stays.', new.name using errcode = 'PT409';
  end if;
  return new;
end $$;

-- Books a list of events in their order, as people would from the screens: entries by hand (`lines`), invoices
-- and bills (`kind`, under a `key`), their payments (`pays` names that key) and goods that come and go (`goods`).
create or replace function app.begin_books(p_company_id uuid, p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_kind text;
  v_id uuid;
  v_contact uuid;
  v_made jsonb := '{}';
  v_type text;
begin
  for v in select value from jsonb_array_elements(p_events) loop
    if v ? 'pays' then
      v_kind := v_made #>> array[v ->> 'pays', 'kind'];
      v_id := v_made #>> array[v ->> 'pays', 'id'];
      perform app.record_payment(v_kind, v_id, jsonb_build_object('payment_date', v ->> 'date', 'payment_method', 'bank_transfer',
        'amount', app.document_row(v_kind, v_id) -> 'amount_due', 'account_id', app.account_by_code(p_company_id, '1010')));
    elsif v ? 'kind' then
      v_kind := v ->> 'kind';
      v_type := case v_kind when 'invoice' then 'customer' else 'vendor' end;
      select id into v_contact from public.ledgra_contacts
      where company_id = p_company_id and name = v ->> 'contact' and contact_type = v_type;
      if v_contact is null then
        insert into public.ledgra_contacts (company_id, name, contact_type) values (p_company_id, v ->> 'contact', v_type)
        returning id into v_contact;
      end if;
      v_id := app.save_document(p_company_id, v_kind, jsonb_build_object('contact_id', v_contact, 'issue_date', v ->> 'date',
        'due_date', v ->> 'due_date'), (
          select jsonb_agg(jsonb_build_object('description', line -> 'description', 'quantity', line -> 'quantity',
            'unit_price', line -> 'unit_price', 'account_id', app.account_by_code(p_company_id, line ->> 'code'), 'tax_rate_id', (
              select id from public.ledgra_tax_rates where company_id = p_company_id and rate = (line ->> 'rate')::numeric
              order by position limit 1)) order by n)
          from jsonb_array_elements(v -> 'lines') with ordinality l (line, n)));
      perform app.move_document(v_kind, v_id, case v_kind when 'invoice' then 'sent' else 'awaiting_payment' end);
      v_made := v_made || jsonb_build_object(v ->> 'key', jsonb_build_object('kind', v_kind, 'id', v_id));
    elsif v ? 'goods' then
      if app.default_warehouse(p_company_id) is null then
        insert into public.ledgra_warehouses (company_id, name, is_default) values (p_company_id, 'Main warehouse', true);
      end if;
      insert into public.ledgra_items (company_id, name, unit_price, track_inventory)
      select p_company_id, good ->> 'name', coalesce((good ->> 'unit_price')::numeric, 0), true
      from jsonb_array_elements(v -> 'goods') good
      where not exists (select from public.ledgra_items where company_id = p_company_id and name = good ->> 'name');
      v_type := case when (v #>> '{goods,0,quantity}')::numeric > 0 then 'grn' else 'sale' end;
      perform app.move_stock(p_company_id, v_type, jsonb_build_object('date', v ->> 'date', 'description', v ->> 'description',
          'source_type', 'stock', 'source_id', gen_random_uuid()), (
        select jsonb_agg(jsonb_build_object('item_id', i.id, 'warehouse_id', app.default_warehouse(p_company_id),
          'quantity_delta', good -> 'quantity', 'unit_cost', good -> 'unit_cost') order by n)
        from jsonb_array_elements(v -> 'goods') with ordinality g (good, n)
        join public.ledgra_items i on i.company_id = p_company_id and i.name = good ->> 'name'));
    else
      perform app.post_entry(p_company_id, v - '{lines,created_by,overrides_lock}'::text[], (
        select jsonb_agg(line - 'code' || jsonb_build_object('account_id', app.account_by_code(p_company_id, line ->> 'code')) order by n)
        from jsonb_array_elements(v -> 'lines') with ordinality l (line, n)));
    end if;
  end loop;
end $$;

create or replace function public.ledgra_post_opening_stock(p_company_id uuid, p_opening jsonb, p_lines jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_id constant uuid := gen_random_uuid();
  v_reference constant text := nullif(trim(p_opening ->> 'reference'), '');
  v_inventory constant uuid := app.default_account(p_company_id, 'inventory');
  v_equity uuid;
  v_entry uuid;
  l record;
begin
  perform app.require_finance(p_company_id, 'purchases.post');
  perform app.require_keys(p_opening, '{posting_date,reference,opening_equity_account_id}');
  v_equity := coalesce((p_opening ->> 'opening_equity_account_id')::uuid, app.default_account(p_company_id, 'opening_balance_equity'));
  if v_equity is null then
    raise exception 'Opening Balance Equity account is required' using errcode = '23514';
  elsif v_equity = v_inventory or exists (select from jsonb_array_elements(p_lines) x join public.ledgra_items i
    on i.id = (x ->> 'item_id')::uuid and i.inventory_account_id = v_equity) then
    raise exception 'Inventory and Opening Equity accounts must be different' using errcode = '23514';
  end if;
  for l in
    select x.*, i.track_inventory, i.name, count(*) over (partition by x.item_id, x.warehouse_id) as uses
    from jsonb_to_recordset(p_lines) x (item_id uuid, warehouse_id uuid, quantity numeric, unit_cost numeric)
    left join public.ledgra_items i on i.id = x.item_id and i.company_id = p_company_id
  loop
    if l.name is null then raise exception 'Pick an item' using errcode = '23514';
    elsif l.warehouse_id is null then raise exception 'Pick a warehouse' using errcode = '23514';
    elsif not l.track_inventory then raise exception '% is not a stocked item.', l.name using errcode = '23514';
    elsif l.quantity is null or l.quantity <= 0 then raise exception 'Enter at least one line with a positive quantity' using errcode = '23514';
    elsif l.unit_cost is null or l.unit_cost <= 0 then raise exception 'Unit cost must be > 0 when quantity > 0' using errcode = '23514';
    elsif l.uses > 1 then raise exception 'Same item & warehouse already appears on this opening balance' using errcode = '23514';
    end if;
  end loop;
  if jsonb_array_length(p_lines) = 0 then
    raise exception 'Enter at least one line with a positive quantity' using errcode = '23514';
  end if;
  v_entry := app.move_stock(p_company_id, 'opening', jsonb_strip_nulls(jsonb_build_object('date', p_opening ->> 'posting_date',
      'description', concat('Inventory opening balance', ' — ' || v_reference), 'reference', v_reference,
      'source_type', 'inventory_opening', 'source_id', v_id)),
    (select jsonb_agg(jsonb_build_object('item_id', x ->> 'item_id', 'warehouse_id', x ->> 'warehouse_id', 'quantity_delta', x -> 'quantity',
      'unit_cost', x -> 'unit_cost', 'account_id', v_equity, 'description', 'Opening balance')) from jsonb_array_elements(p_lines) x));
  return jsonb_build_object('journal_entry_id', v_entry, 'movements', jsonb_array_length(p_lines));
end $$;
select app.offer('public.ledgra_post_opening_stock(uuid,jsonb,jsonb)', 'authenticated');

create or replace function app.tell_of_stock() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'low_stock', jsonb_build_object('id', new.id,
    'text', format('%s is running low: %s left.', new.name, trim_scale(new.quantity_on_hand))));
  return null;
end $$;
