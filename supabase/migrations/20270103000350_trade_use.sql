-- Selling, stock and buying as they are worked with: mistakes are taken back, what comes back is counted once,
-- and two records of one customer become one.

-- ---------------------------------------------------------------- a paper whose next paper is taken back

-- An invoice that is voided or thrown away bills nothing, so what it was made from can be billed again. A cancelled
-- one may become a draft again, so it keeps what it bills.
drop trigger guard_status on public.ledgra_sales_orders;
select app.allow_steps('public.ledgra_sales_orders', '{
  "draft": ["open", "confirmed", "partial", "partially_shipped", "shipped", "closed", "cancelled"],
  "open": ["confirmed", "partial", "partially_shipped", "shipped", "closed", "cancelled"],
  "confirmed": ["partial", "partially_shipped", "shipped", "closed", "cancelled"],
  "partial": ["confirmed", "partially_shipped", "shipped", "closed"],
  "partially_shipped": ["confirmed", "partial", "shipped", "closed"],
  "shipped": ["partially_shipped", "closed"], "closed": ["confirmed", "partially_shipped", "shipped"], "cancelled": ["draft"]}');
drop trigger guard_status on public.ledgra_estimates;
select app.allow_steps('public.ledgra_estimates', '{"draft": ["sent", "accepted"], "sent": ["accepted", "declined", "expired", "converted"],
  "accepted": ["converted", "expired"], "declined": ["sent"], "expired": ["sent"], "converted": ["accepted"]}');

create function app.keep_billed() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This was invoiced. Void the invoice, and it opens again.' using errcode = 'PT409', detail = 'status';
end $$;
create trigger keep_billed before update of status on public.ledgra_sales_orders for each row
  when (old.status = 'closed' and new.status <> 'closed' and new.converted_invoice_id is not null) execute function app.keep_billed();
create trigger keep_billed before update of status on public.ledgra_estimates for each row
  when (old.status = 'converted' and new.status <> 'converted' and new.converted_invoice_id is not null) execute function app.keep_billed();

create function app.free_billed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_delivery_notes set invoice_id = null where invoice_id = old.id;
  update public.ledgra_packages set invoice_id = null where invoice_id = old.id;
  update public.ledgra_estimates set converted_invoice_id = null, status = case status when 'converted' then 'accepted' else status end
  where converted_invoice_id = old.id;
  update public.ledgra_sales_orders o set converted_invoice_id = null, status = case when o.status <> 'closed' then o.status else (
    select case when bool_and(shipped_quantity >= quantity) then 'shipped' when bool_or(shipped_quantity > 0) then 'partially_shipped' else 'confirmed' end
    from public.ledgra_sales_order_lines where order_id = o.id) end
  where converted_invoice_id = old.id;
  return null;
end $$;
create trigger free_billed after delete on public.ledgra_invoices for each row execute function app.free_billed();
create trigger free_billed_too after update of status on public.ledgra_invoices for each row
  when (new.status = 'void' and old.status <> 'void') execute function app.free_billed();

-- An order that comes to nothing leaves its estimate to be taken up again.
create function app.free_estimate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.status <> 'cancelled' then
    update public.ledgra_estimates set converted_sales_order_id = new.id
    where id = new.source_estimate_id and converted_sales_order_id is null and converted_invoice_id is null;
    if not found then
      raise exception 'Its estimate has become another paper meanwhile.' using errcode = 'PT409', detail = 'status';
    end if;
  else
    update public.ledgra_estimates set converted_sales_order_id = null where converted_sales_order_id = old.id;
  end if;
  return null;
end $$;
create trigger free_estimate after update of status on public.ledgra_sales_orders for each row
  when (new.source_estimate_id is not null and 'cancelled' in (old.status, new.status) and old.status <> new.status)
  execute function app.free_estimate();
create trigger free_estimate_too after delete on public.ledgra_sales_orders for each row
  when (old.source_estimate_id is not null) execute function app.free_estimate();

-- ---------------------------------------------------------------- returns

-- Of each line as much comes back as was sold, in however many returns.
create function app.guard_returned() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  select coalesce(l.description, 'Line') as name, l.quantity, sum(r.quantity) as returned into v
  from public.ledgra_invoice_lines l
  join public.ledgra_sales_return_lines r on r.original_invoice_line_id = l.id
  join public.ledgra_sales_returns h on h.id = r.return_id and h.status <> 'cancelled'
  where l.id = new.original_invoice_line_id group by l.id;
  if v.returned > v.quantity then
    raise exception '%: % were invoiced, and % would be returned.', v.name, trim_scale(v.quantity), trim_scale(v.returned) using errcode = '23514';
  end if;
  return null;
end $$;
create trigger guard_returned after insert or update of quantity, original_invoice_line_id on public.ledgra_sales_return_lines
  for each row when (new.original_invoice_line_id is not null) execute function app.guard_returned();

-- What was returned of an invoice's lines so far.
create function public.ledgra_returned_quantities(p_invoice_id uuid) returns table (line_id uuid, quantity numeric)
language sql stable set search_path = '' as $$
  select r.original_invoice_line_id, sum(r.quantity)
  from public.ledgra_sales_return_lines r
  join public.ledgra_sales_returns h on h.id = r.return_id and h.status <> 'cancelled'
  where h.original_invoice_id = p_invoice_id and r.original_invoice_line_id is not null group by 1
$$;
select app.offer('public.ledgra_returned_quantities(uuid)', 'authenticated');

-- Puts returned goods back at what they left for: that of the invoice's own deliveries where there are any.
create or replace function app.receive_return(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_sales_returns;
begin
  select * into strict v from public.ledgra_sales_returns where id = p_id;
  return app.move_stock(v.company_id, 'sale_return', jsonb_build_object('date', (now() at time zone 'utc')::date,
      'description', 'Return ' || v.rma_number, 'reference', v.rma_number, 'source_type', 'sales_return', 'source_id', v.id),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', l.item_id, 'quantity_delta', l.quantity, 'source_line_id', l.id,
        'description', l.description, 'unit_cost', coalesce(sold.unit_cost, i.cost_price),
        'warehouse_id', coalesce(v.warehouse_id, sold.warehouse_id, app.default_warehouse(v.company_id))) order by l.position), '[]')
     from public.ledgra_sales_return_lines l join public.ledgra_items i on i.id = l.item_id
     left join lateral (
       select m.unit_cost, m.warehouse_id from public.ledgra_stock_movements m
       left join public.ledgra_delivery_notes d on d.id = m.source_id
       left join public.ledgra_sales_orders o on o.id = d.sales_order_id
       where m.item_id = l.item_id and m.source_type = 'sale'
       order by coalesce(v.original_invoice_id in (d.invoice_id, o.converted_invoice_id), false) desc, m.movement_date desc, m.created_at desc limit 1
     ) sold on true
     where l.return_id = p_id and l.restock));
end $$;

-- A refund made by mistake is taken back here, since the journal leaves it alone.
drop trigger guard_status on public.ledgra_sales_returns;
select app.allow_steps('public.ledgra_sales_returns', '{"draft": ["received", "cancelled"], "received": ["refunded"], "refunded": ["received"], "cancelled": []}');

create function public.ledgra_take_back_refund(p_return_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_sales_returns;
  v_note public.ledgra_credit_notes;
  v_entry uuid;
begin
  select * into v from public.ledgra_sales_returns where id = p_return_id;
  perform app.require_finance(v.company_id, 'sales.post');
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_sales_returns where id = p_return_id for update;
  if v.status is distinct from 'refunded' then
    raise exception 'This return isn''t refunded.' using errcode = 'PT409';
  end if;
  select * into v_note from public.ledgra_credit_notes where id = v.refund_credit_note_id;
  if v_note.status in ('open', 'closed') then
    raise exception 'Void credit note % first.', v_note.credit_number using errcode = 'PT409';
  end if;
  v_entry := app.entry_of(v.company_id, 'sales_return', v.id, 'refunded');
  if v_entry is not null then perform app.reverse_entry(v_entry, null, p_reason); end if;
  update public.ledgra_sales_returns set status = 'received', refund_credit_note_id = null where id = v.id;
  delete from public.ledgra_credit_notes where id = v_note.id and status = 'draft';
end $$;
select app.offer('public.ledgra_take_back_refund(uuid, text)', 'authenticated');

-- Back from "refunded" leads only through the function above, which takes the money's entry along.
create function app.keep_refund() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.entry_of(new.company_id, 'sales_return', new.id, 'refunded') is not null or new.refund_credit_note_id is not null then
    raise exception 'Take the refund back instead.' using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;
create trigger keep_refund before update of status on public.ledgra_sales_returns for each row
  when (old.status = 'refunded' and new.status <> 'refunded') execute function app.keep_refund();

-- The credit note that a refund drafted is thrown away: nothing is refunded yet.
create function app.free_return() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_sales_returns set status = 'received', refund_credit_note_id = null where refund_credit_note_id = old.id;
  return null;
end $$;
create trigger free_return after delete on public.ledgra_credit_notes for each row execute function app.free_return();

-- ---------------------------------------------------------------- what an entry belongs to

alter function app.standing_document(uuid) rename to standing_other_document;
create function app.standing_document(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(app.standing_other_document(p_entry_id), (
    select 'return ' || r.rma_number from public.ledgra_journal_entries e join public.ledgra_sales_returns r on r.id = e.source_id
    where e.id = p_entry_id and e.source_type = 'sales_return' and e.source_step = 'refunded' and r.status = 'refunded'), (
    select 'a landed cost' from public.ledgra_landed_costs where journal_entry_id = p_entry_id limit 1))
$$;

-- ---------------------------------------------------------------- landed costs

-- Shares out a cost over the goods of a receipt: what is still in stock is worth more, the rest was sold.
create or replace function app.post_landed_cost(p_id uuid) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_landed_costs;
  v_shares record;
  v_digits int;
begin
  select * into strict v from public.ledgra_landed_costs where id = p_id;
  perform app.lock_books(v.company_id);
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  with received as (
    select m.*, greatest(l.quantity_on_hand, 0) as left_over,
      -- Several lines of one item share what is left of it.
      sum(m.quantity_delta) over (partition by m.item_id, m.warehouse_id) as came,
      case v.allocation_method when 'quantity' then m.quantity_delta else m.value_delta end as weight
    from public.ledgra_stock_movements m
    join public.ledgra_stock_locations l on l.item_id = m.item_id and l.warehouse_id = m.warehouse_id
    where m.source_id = v.goods_receipt_id and m.source_type = 'grn' and m.quantity_delta > 0
      and exists (select from public.ledgra_goods_receipts where id = v.goods_receipt_id and status = 'posted')
  ), weighed as (
    -- Goods that cost nothing are told apart by their number.
    select *, case when sum(weight) over () > 0 then weight else quantity_delta end as part from received
  ), shared as (
    select *, round(v.amount * sum(part) over so_far / sum(part) over (), v_digits)
      - round(v.amount * (sum(part) over so_far - part) / sum(part) over (), v_digits) as share
    from weighed window so_far as (order by created_at, id)
  ), split as (
    select *, round(share * least(1, left_over / came), v_digits) as kept from shared
  )
  select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', 0, 'value_delta', kept,
      'account_id', v.account_id, 'description', v.description) order by created_at, id) filter (where kept > 0), '[]') as movements,
    sum(share - kept) as sold
  into v_shares from split;
  if v_shares.sold is null then
    raise exception 'Choose a posted receipt of stocked goods.' using errcode = '23514';
  end if;
  return app.move_stock(v.company_id, 'landed_cost', jsonb_build_object('date', v.cost_date, 'description', concat('Landed cost', ': ' || nullif(v.description, '')),
      'source_type', 'landed_cost', 'source_id', v.id), v_shares.movements, false,
    app.part('landed_cost', 'sold', v_shares.sold) || app.part('landed_cost', 'counter', v_shares.sold, jsonb_build_object('account_id', v.account_id)));
end $$;

-- Who buys sees on which bills a supplier's credit was used.
create policy read_to_buy on public.ledgra_credit_uses for select to authenticated
  using (vendor_credit_id is not null and company_id = any ((select app.my_finance_companies('purchases.view'))::uuid[]));

-- Takes a landed cost back: off the goods as far as they are still there and worth it, and off what was sold.
create function public.ledgra_take_back_landed_cost(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_landed_costs;
  v_kept record;
  v_digits int;
begin
  select * into v from public.ledgra_landed_costs where id = p_id;
  perform app.require_finance(v.company_id, 'purchases.post');
  perform app.lock_books(v.company_id);
  select * into v from public.ledgra_landed_costs where id = p_id for update;
  if v.id is null then raise exception 'Landed cost not found' using errcode = 'PT404'; end if;
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  with added as (
    select item_id, warehouse_id, sum(value_delta) as value from public.ledgra_stock_movements
    where source_id = v.id and source_type = 'landed_cost' group by 1, 2
  ), kept as (
    select a.item_id, a.warehouse_id, greatest(least(a.value, l.value, trunc(l.quantity_on_hand * l.avg_cost, v_digits)), 0) as value
    from added a join public.ledgra_stock_locations l on l.item_id = a.item_id and l.warehouse_id = a.warehouse_id and l.quantity_on_hand > 0
  )
  select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', 0, 'value_delta', -value,
      'account_id', v.account_id, 'description', v.description)), '[]') as movements, coalesce(sum(value), 0) as value
  into v_kept from kept where value > 0;
  perform app.move_stock(v.company_id, 'landed_cost', jsonb_build_object('date', (now() at time zone 'utc')::date,
      'description', concat('Taken back: landed cost', ': ' || nullif(v.description, '')), 'source_type', 'landed_cost', 'source_id', v.id,
      'source_step', 'taken back'), v_kept.movements, false,
    app.part('landed_cost', 'sold', v_kept.value - v.amount)
      || app.part('landed_cost', 'counter', v_kept.value - v.amount, jsonb_build_object('account_id', v.account_id)));
  delete from public.ledgra_landed_costs where id = v.id;
  perform app.log_finance(v.company_id, 'landed_cost', v.id::text, 'taken back', jsonb_build_object('amount', v.amount, 'description', v.description));
end $$;
select app.offer('public.ledgra_take_back_landed_cost(uuid)', 'authenticated');

-- ---------------------------------------------------------------- the look of one invoice

-- Chooses a design for one invoice, or with null the company's own. Each design has one row, made when it is
-- first chosen.
create function public.ledgra_choose_invoice_design(p_invoice_id uuid, p_design text default null, p_name text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := (select company_id from public.ledgra_invoices where id = p_invoice_id);
  v_template uuid;
begin
  perform app.require_finance(v_company, 'sales.edit');
  if p_design is not null then
    perform app.lock_books(v_company);
    select id into v_template from public.ledgra_invoice_templates
    where company_id = v_company and template_data ->> 'templateId' = p_design order by created_at, id limit 1;
    if v_template is null then
      insert into public.ledgra_invoice_templates (company_id, name, template_data)
      values (v_company, coalesce(p_name, p_design), jsonb_build_object('templateId', p_design)) returning id into v_template;
    end if;
  end if;
  update public.ledgra_invoices set template_id = v_template where id = p_invoice_id;
end $$;
select app.offer('public.ledgra_choose_invoice_design(uuid, text, text)', 'authenticated');

-- ---------------------------------------------------------------- papers

-- Everything that a document says on paper. src/lib/trade/papers/buildTradePaper.ts writes it out. A "receipt"
-- is the paper of a customer's payment.
create or replace function public.ledgra_paper(p_kind text, p_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb;
  v_lines jsonb;
  v_invoice public.ledgra_invoices;
  v_company uuid;
begin
  if p_kind = 'receipt' then
    select to_jsonb(p) || jsonb_build_object('currency', i.currency, 'contact_id', i.contact_id, 'receipt_number', 'RCT-' || upper(left(p.id::text, 8)))
    into v_document
    from public.ledgra_invoice_payments p join public.ledgra_invoices i on i.id = p.invoice_id where p.id = p_id;
    k.area := 'sales';
  else
    select * into k from app.document_kinds where kind = p_kind;
    if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
    v_document := app.document_row(p_kind, p_id);
  end if;
  v_company := v_document ->> 'company_id';
  -- The backend itself writes papers for people outside.
  if auth.uid() is not null then perform app.require_finance(v_company, k.area || '.view'); end if;
  if v_document is null then return null; end if;
  if k.lines_table is not null then
    execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  end if;
  if p_kind = 'goods_receipt' then
    select v_document || jsonb_build_object('contact_id', o.contact_id, 'currency', o.currency, 'po_number', o.po_number, 'warehouse_name', w.name)
    into v_document
    from public.ledgra_purchase_orders o left join public.ledgra_warehouses w on w.id = (v_document ->> 'warehouse_id')::uuid
    where o.id = (v_document ->> 'po_id')::uuid;
    -- Without a cost of their own, goods came at the order's price.
    select jsonb_agg(to_jsonb(l) || jsonb_build_object('unit_cost', coalesce(l.unit_cost, p.amount / p.quantity),
      'description', coalesce(nullif(trim(l.description), ''), p.description, i.name)) order by l.position) into v_lines
    from public.ledgra_goods_receipt_lines l left join public.ledgra_purchase_order_lines p on p.id = l.po_line_id
    left join public.ledgra_items i on i.id = l.item_id where l.grn_id = p_id;
  end if;
  -- What an import noted on an older document is for the house.
  if v_document ->> 'paid_before' is not null then v_document := v_document - 'notes'; end if;
  select * into v_invoice from public.ledgra_invoices where id = (v_document ->> 'invoice_id')::uuid;
  return jsonb_build_object(
    'document', v_document,
    'lines', coalesce(v_lines, '[]'),
    'company', (select to_jsonb(c) from public.ledgra_companies c where id = v_company),
    'contact', (select to_jsonb(c) from public.ledgra_contacts c where id = (v_document ->> 'contact_id')::uuid),
    'template', (select template_data from public.ledgra_invoice_templates where id = (v_document ->> 'template_id')::uuid),
    'order_number', (select order_number from public.ledgra_sales_orders where id = (v_document ->> 'sales_order_id')::uuid),
    'invoice', case when v_invoice.id is not null then jsonb_build_object('invoice_number', v_invoice.invoice_number,
      'total', v_invoice.total, 'amount_due', v_invoice.amount_due) end,
    'account_name', (select name from public.ledgra_accounts where id = (v_document ->> 'account_id')::uuid));
end $$;

-- How much is open between a contact and the company, over all their papers that the caller may read.
create function public.ledgra_contact_figures(p_contact_id uuid)
returns table (open_invoices integer, late_invoices integer, open_bills integer, late_bills integer, credits integer)
language sql stable set search_path = '' as $$
  select i.open, i.late, b.open, b.late, c.count + r.count + v.count
  from (select count(*)::int as open, count(*) filter (where due_date < (now() at time zone 'utc')::date)::int as late
      from public.ledgra_invoices where contact_id = p_contact_id and amount_due > 0 and status in ('sent', 'viewed', 'partial')) i,
    (select count(*)::int as open, count(*) filter (where due_date < (now() at time zone 'utc')::date)::int as late
      from public.ledgra_bills where contact_id = p_contact_id and amount_due > 0 and status in ('awaiting_payment', 'partial')) b,
    (select count(*)::int from public.ledgra_credit_notes where contact_id = p_contact_id and status = 'open' and amount_remaining > 0.01) c,
    (select count(*)::int from public.ledgra_retainers where contact_id = p_contact_id and status = 'open' and amount_remaining > 0.01) r,
    (select count(*)::int from public.ledgra_vendor_credits where contact_id = p_contact_id and status = 'open' and amount_remaining > 0.01) v
$$;
select app.offer('public.ledgra_contact_figures(uuid)', 'authenticated');

-- ---------------------------------------------------------------- two records of one contact

alter table public.ledgra_contacts add column merged_into_id uuid check (merged_into_id <> id);
select app.link_finance('public.ledgra_contacts', '{"merged_into_id": "ledgra_contacts"}');

-- True while two contacts are being merged. Whom a paper or a line concerns is then the only thing that changes.
create function app.is_merging() returns boolean language sql stable set search_path = '' as $$
  select coalesce(current_setting('app.is_merging_contacts', true), '') = 'on'
$$;

-- Lines are written while their entry is a draft, and never touched again.
create or replace function app.guard_journal_lines() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_is_posted boolean;
begin
  if tg_op = 'UPDATE' and app.is_merging() then return null; end if;
  -- Waits for whoever is posting the entry at this moment.
  select bool_or(is_posted) into v_is_posted from (
    select is_posted from public.ledgra_journal_entries where id in (select journal_entry_id from rows) for share
  ) entries;
  if tg_op = 'UPDATE' and not v_is_posted then
    select bool_or(is_posted) into v_is_posted from (
      select is_posted from public.ledgra_journal_entries where id in (select journal_entry_id from moved) for share
    ) entries;
  end if;
  if v_is_posted then
    raise exception 'The lines of a posted entry stay as they are. Reverse the entry instead.' using errcode = '23514';
  end if;
  return null;
end $$;

-- What was agreed to is this supplier and this amount.
create or replace function app.end_approval() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if app.is_merging() then return null; end if;
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = coalesce(completed_at, now())
  where document_id = old.id and status in ('pending', 'approved');
  return null;
end $$;

-- Makes one contact of two. Everything that names the first names the second from then on, posted entries
-- included; the first stays as an archived record that says where it went. Its way into the portal isn't
-- handed on: whoever had it would read the other's papers too.
create function public.ledgra_merge_contacts(p_source_id uuid, p_target_id uuid) returns setof public.ledgra_contacts
language plpgsql security definer set search_path = '' as $$
declare
  s public.ledgra_contacts;
  t public.ledgra_contacts;
  v record;
  v_number text;
begin
  select * into s from public.ledgra_contacts where id = p_source_id;
  select * into t from public.ledgra_contacts where id = p_target_id and company_id = s.company_id;
  if s.contact_type is distinct from 'vendor' or t.contact_type is distinct from 'vendor' then
    perform app.require_finance(s.company_id, 'sales.post');
  end if;
  if s.contact_type <> 'customer' or t.contact_type <> 'customer' then
    perform app.require_finance(s.company_id, 'purchases.post');
  end if;
  perform app.lock_books(s.company_id);
  -- The two are taken in one order, whoever merges which way.
  perform from public.ledgra_contacts where id in (s.id, t.id) order by id for update;
  select * into s from public.ledgra_contacts where id = p_source_id;
  select * into t from public.ledgra_contacts where id = p_target_id;
  if t.id is null or t.company_id <> s.company_id then
    raise exception 'Contact not found' using errcode = 'PT404';
  elsif s.id = t.id then
    raise exception 'Choose another contact to merge with.' using errcode = '23514';
  elsif s.merged_into_id is not null or t.merged_into_id is not null then
    raise exception '% was merged already.', case when s.merged_into_id is not null then s.name else t.name end using errcode = 'PT409';
  elsif s.contact_type <> t.contact_type and 'both' not in (s.contact_type, t.contact_type) then
    raise exception 'A customer and a vendor are merged once one of them is both.' using errcode = '23514';
  end if;
  select a.bill_number into v_number from public.ledgra_bills a join public.ledgra_bills b on b.bill_number = a.bill_number
  where a.contact_id = s.id and b.contact_id = t.id and a.status <> 'void' and b.status <> 'void' limit 1;
  if v_number is not null then
    raise exception 'Both have a bill %. Void or delete the one that is there twice.', v_number using errcode = 'PT409';
  end if;

  perform set_config('app.is_merging_contacts', 'on', true);
  update public.ledgra_contacts set parent_contact_id = nullif(s.parent_contact_id, t.id) where id = t.id and parent_contact_id = s.id;
  for v in
    select c.conrelid::regclass as name, a.attname as link
    from pg_constraint c join pg_attribute a on a.attrelid = c.conrelid and a.attnum = any (c.conkey) and a.attname <> 'company_id'
    where c.contype = 'f' and c.confrelid = 'public.ledgra_contacts'::regclass and c.conrelid::regclass::text !~ 'ledgra_portal_'
    order by 1, 2
  loop
    -- A bank month that was signed off and sealed keeps its lines as they are.
    execute format('update %s set %I = $1 where %2$I = $2', v.name, v.link)
      || case when v.name = 'public.ledgra_bank_transactions'::regclass then ' and app.sealed_report(bank_account_id, date) is null' else '' end
    using t.id, s.id;
  end loop;
  -- What is booked by a plan or a rule names its contact within.
  update public.ledgra_recurring_journals set lines = replace(lines::text, s.id::text, t.id::text)::jsonb
  where company_id = t.company_id and strpos(lines::text, s.id::text) > 0;
  update public.ledgra_bank_rules set actions = replace(actions::text, s.id::text, t.id::text)::jsonb
  where company_id = t.company_id and strpos(actions::text, s.id::text) > 0;
  perform set_config('app.is_merging_contacts', '', true);

  update public.ledgra_contacts set is_active = false, merged_into_id = t.id, parent_contact_id = null where id = s.id;
  update public.ledgra_contacts set
    contact_type = case when s.contact_type = t.contact_type then t.contact_type else 'both' end,
    email = coalesce(nullif(trim(t.email), ''), s.email), phone = coalesce(nullif(trim(t.phone), ''), s.phone),
    company_name = coalesce(nullif(trim(t.company_name), ''), s.company_name),
    tags = (select array_agg(tag order by n) from (
      select tag, min(n) as n from unnest(t.tags || s.tags) with ordinality x (tag, n) where trim(tag) <> '' group by tag) tags)
  where id = t.id;
  perform app.log_finance(t.company_id, 'contact', t.id::text, 'merged', jsonb_build_object('from', s.name, 'from_id', s.id));
  return query select * from public.ledgra_contacts where id = t.id;
end $$;
select app.offer('public.ledgra_merge_contacts(uuid, uuid)', 'authenticated');

-- Only the function above says where a record went, and from there it doesn't come back.
create function app.keep_merged() returns trigger language plpgsql set search_path = '' as $$
begin
  new.merged_into_id := case tg_op when 'UPDATE' then old.merged_into_id end;
  if new.merged_into_id is not null and new.is_active then
    raise exception '% was merged into another contact.', new.name using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger keep_merged before insert or update on public.ledgra_contacts for each row
  when (current_user = 'authenticated') execute function app.keep_merged();

-- ---------------------------------------------------------------- what carriers tell

-- The shipment that someone asks its carrier about.
create function public.ledgra_shipment_to_track(p_shipment_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v public.ledgra_shipments;
begin
  select * into v from public.ledgra_shipments where id = p_shipment_id;
  perform app.require_finance(v.company_id, 'sales.edit');
  return jsonb_build_object('carrier', v.carrier, 'tracking_number', v.tracking_number);
end $$;
select app.offer('public.ledgra_shipment_to_track(uuid)', 'authenticated');

-- Keeps what a carrier knows of a shipment, each event once, and where it stands since. Gives how many were new.
create function public.ledgra_store_carrier_events(p_shipment_id uuid, p_source text, p_events jsonb) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_shipments;
  v_added integer;
begin
  select * into v from public.ledgra_shipments where id = p_shipment_id for update;
  insert into public.ledgra_shipment_events (company_id, shipment_id, status, message, location, occurred_at, source)
  select distinct on (x.occurred_at, x.status, x.message) v.company_id, v.id, x.status, left(nullif(trim(x.message), ''), 500),
    left(nullif(trim(x.location), ''), 200), x.occurred_at, p_source
  from jsonb_to_recordset(p_events) x (status text, message text, location text, occurred_at timestamptz)
  where not exists (select from public.ledgra_shipment_events e where e.shipment_id = v.id and e.source = p_source
    and e.occurred_at = x.occurred_at and e.status = x.status and e.message is not distinct from left(nullif(trim(x.message), ''), 500));
  get diagnostics v_added = row_count;
  if v_added > 0 then
    update public.ledgra_shipments s set status = e.status, last_status_at = e.occurred_at
    from (select status, occurred_at from public.ledgra_shipment_events
      where shipment_id = v.id and source = p_source order by occurred_at desc, id limit 1) e
    where s.id = v.id and (s.last_status_at is null or e.occurred_at >= s.last_status_at or s.status = 'label_purchased');
  end if;
  return v_added;
end $$;
select app.offer('public.ledgra_store_carrier_events(uuid, text, jsonb)', 'service_role');

-- ---------------------------------------------------------------- what an entry says

-- How the lines of a step are called in the journal, where the record has no words of its own.
alter table app.postings add column description text;
update app.postings p set description = d.description from (values
  ('sale', 'counter', 'Cost of goods sold — shipment'), ('sale', 'inventory', 'Inventory release — shipment'),
  ('sale_return', 'inventory', 'Inventory restock — sale return'), ('sale_return', 'counter', 'COGS reversal — sale return'),
  ('transfer_out', 'counter', 'Transfer — in transit'), ('transfer_out', 'inventory', 'Transfer — issued from source'),
  ('transfer_in', 'inventory', 'Transfer — received into destination'), ('transfer_in', 'counter', 'Transfer — clear in transit'),
  ('adjustment', 'inventory', 'Inventory adjustment'), ('adjustment', 'counter', 'Inventory adjustment')) d (step, part, description)
where (p.step, p.part) = (d.step, d.part);

alter function app.post_parts(uuid, jsonb, jsonb) rename to post_described_parts;
create function app.post_parts(p_company_id uuid, p_entry jsonb, p_parts jsonb) returns uuid
language sql security definer set search_path = '' as $$
  select app.post_described_parts(p_company_id, p_entry, (
    select coalesce(jsonb_agg(given || case when given ->> 'description' is null and p.description is not null
      then jsonb_build_object('description', p.description) else '{}' end order by n), '[]')
    from jsonb_array_elements(p_parts) with ordinality x (given, n)
    left join app.postings p on p.step = given ->> 'step' and p.part = given ->> 'part'))
$$;
