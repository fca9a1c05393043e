-- A bill of a cent could be called paid before it was ever posted.
create or replace function app.post_first() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'Draft bills cannot be paid' using errcode = 'PT409', detail = 'status';
end $$;

-- Goods that came with a receipt are taken off what is not yet billed, at what they were received for; what
-- the supplier charges beside that is a difference in price. Everything else is a cost of its own account.
create or replace function app.post_bill(p_id uuid, p_date date default null) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bills;
  l record;
  v_parts jsonb;
  -- Those of each line, kept apart: a list that is written anew for every line takes a minute for thousands.
  v_of_lines jsonb[] := '{}';
  v_base numeric;
  v_open record;
  v_received numeric;
  v_to_come numeric;
  v_digits int;
begin
  select * into strict v from public.ledgra_bills where id = p_id;
  select app.booked_digits(base_currency) into strict v_digits from public.ledgra_companies where id = v.company_id;
  for l in
    select b.*, coalesce(b.account_id, i.expense_account_id) as cost_account, r.input_account_id
    from public.ledgra_bill_lines b
    left join public.ledgra_items i on i.id = b.item_id
    left join public.ledgra_tax_rates r on r.id = b.tax_rate_id
    where b.bill_id = p_id order by b.position
  loop
    v_base := app.booked_part(v.company_id, coalesce(v.exchange_rate, 1), 0, l.amount);
    select u.quantity, u.value, greatest(l.quantity - greatest(u.quantity, 0), 0) as beyond, o.quantity - o.quantity_received + least(u.quantity, 0) as expected,
      i.track_inventory and not exists (select from public.ledgra_drop_shipments where purchase_order_id = o.po_id) as is_stocked
    into v_open
    from public.ledgra_purchase_order_lines o join public.ledgra_items i on i.id = o.item_id cross join app.unbilled_goods(o.id) u
    where o.id = coalesce(l.po_line_id, (select po_line_id from public.ledgra_goods_receipt_lines where id = l.goods_receipt_line_id));
    -- What is billed before it comes waits there for its receipt, at the bill's price.
    v_to_come := case when v_open.is_stocked then greatest(least(v_open.beyond, v_open.expected), 0) else 0 end;

    if v_open.quantity > 0 or v_to_come > 0 then
      v_received := coalesce(round(v_base * v_to_come / nullif(l.quantity, 0), v_digits), 0) + case when v_open.quantity < 0 then 0
        when l.quantity >= v_open.quantity then v_open.value else round(v_open.value * l.quantity / v_open.quantity, v_digits) end;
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
  return app.post_parts(v.company_id, jsonb_build_object('date', coalesce(p_date, v.issue_date), 'description', 'Bill ' || v.bill_number,
      'reference', v.bill_number, 'source_type', 'bill', 'source_id', v.id, 'currency', v.currency, 'exchange_rate', v.exchange_rate,
      'contact_id', v.contact_id),
    v_parts || app.part('bill', 'payable', v.total));
end $$;

-- Posted bills of an order's supplier that name no order and have some of its goods: the order was written after them.
create or replace function public.ledgra_bills_before_order(p_po_id uuid)
returns table (id uuid, bill_number text, issue_date date, currency text, total numeric) language sql stable set search_path = '' as $$
  select b.id, b.bill_number, b.issue_date, b.currency, b.total
  from public.ledgra_purchase_orders o join public.ledgra_bills b on b.company_id = o.company_id and b.contact_id = o.contact_id and b.currency = o.currency
  where o.id = p_po_id and b.purchase_order_id is null and b.status not in ('draft', 'void') and b.paid_before is null and exists (
    select from public.ledgra_bill_lines l join public.ledgra_purchase_order_lines p
      on p.po_id = o.id and coalesce(p.item_id = l.item_id, lower(trim(p.description)) = lower(trim(l.description)))
    where l.bill_id = b.id and l.po_line_id is null and l.goods_receipt_line_id is null)
  order by b.issue_date desc, b.id limit 50
$$;
select app.offer('public.ledgra_bills_before_order(uuid)', 'authenticated');

-- Ties such a bill to the order. It is booked anew, so that what it charges for goods is what they are owed for.
create or replace function public.ledgra_tie_bill(p_bill_id uuid, p_po_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  o jsonb := app.take_document('purchase_order', p_po_id);
  b jsonb := app.take_document('bill', p_bill_id);
  v_day date;
begin
  perform app.require_finance((o ->> 'company_id')::uuid, 'purchases.post');
  if b ->> 'company_id' <> o ->> 'company_id' or b ->> 'contact_id' is distinct from o ->> 'contact_id' or b ->> 'currency' <> o ->> 'currency' then
    raise exception 'This bill isn''t for this order.' using errcode = '23514';
  elsif b ->> 'purchase_order_id' is not null or b ->> 'journal_entry_id' is null or b ->> 'status' in ('draft', 'void') then
    raise exception 'Choose a posted bill that names no order yet.' using errcode = 'PT409';
  end if;
  v_day := app.take_entry_back((b ->> 'journal_entry_id')::uuid, 'It is for ' || (o ->> 'number'));
  update public.ledgra_bills set purchase_order_id = p_po_id where id = p_bill_id;
  perform app.name_ordered_goods(p_bill_id);
  update public.ledgra_bills set journal_entry_id = app.post_bill(p_bill_id, v_day) where id = p_bill_id;
  update public.ledgra_purchase_orders set linked_bill_id = p_bill_id where id = p_po_id;
end $$;
select app.offer('public.ledgra_tie_bill(uuid,uuid)', 'authenticated');

-- Goods of the order are its own, also where someone typed them in.
create or replace function app.name_ordered_goods(p_bill_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_bill_lines b set po_line_id = (
      select p.id from public.ledgra_purchase_order_lines p
      where p.po_id = h.purchase_order_id and coalesce(p.item_id = b.item_id, lower(trim(p.description)) = lower(trim(b.description)))
      order by p.position limit 1)
  from public.ledgra_bills h where h.id = p_bill_id and b.bill_id = h.id and h.purchase_order_id is not null
    and b.po_line_id is null and b.goods_receipt_line_id is null
$$;

-- A supplier's number is the same in small letters.
create or replace function app.refuse_second_bill() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_number text;
begin
  select bill_number into v_number from public.ledgra_bills
  where company_id = new.company_id and contact_id = new.contact_id and lower(trim(bill_number)) = lower(trim(new.bill_number)) and id <> new.id and status <> 'void'
  limit 1;
  if v_number is not null and v_number <> new.bill_number then
    raise exception 'Bill % of this vendor is in the books already.', v_number using errcode = 'PT409';
  end if;
  return new;
end $$;
