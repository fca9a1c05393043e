-- Finance: steps that misled or led nowhere.

-- Outside bookkeepers are guests. Each folder's own rule asks for rights in the books.
update app.file_folders set reader = 'guest', writer = 'guest'
where folder in ('fiscora/companies', 'fiscora/journals', 'fiscora/bank-statements', 'fiscora/reconciliations');

-- The payment that was more than was owed, whose rest this is.
alter table public.ledgra_retainers add column payment_id uuid;
alter table public.ledgra_vendor_credits add column payment_id uuid;
create index on public.ledgra_retainers (payment_id) where payment_id is not null;
create index on public.ledgra_vendor_credits (payment_id) where payment_id is not null;

insert into app.postings (step, part, side, purpose) values
  ('vendor_credit_refunded', 'credit', 'credit', 'supplier_credits'),
  ('vendor_credit_refunded', 'money', 'debit', 'clearing');

drop trigger guard_status on public.ledgra_delivery_notes;
select app.allow_steps('public.ledgra_delivery_notes', '{"draft": ["packed", "cancelled"], "packed": ["draft", "shipped", "cancelled"],
  "shipped": ["delivered", "cancelled"], "delivered": ["cancelled"], "cancelled": []}');
drop trigger guard_status on public.ledgra_packages;
select app.allow_steps('public.ledgra_packages', '{"packed": ["shipped", "cancelled"], "shipped": ["delivered", "cancelled"],
  "delivered": ["cancelled"], "cancelled": []}');

-- The modules that follow from what was said of a company when it was set up.
alter table public.ledgra_companies add column modules jsonb not null default '{}' check (jsonb_typeof(modules) = 'object');
update public.ledgra_companies c set modules = p.enabled from public.ledgra_module_prefs p
where p.company_id = c.id and p.user_id = c.created_by and p.enabled <> '{}';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.post_bill(uuid);

create or replace function app.settle_with_bank_line(v public.ledgra_bank_transactions, b public.ledgra_bank_accounts, p_kind text, p_contact_id uuid, p_entry jsonb)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_name text;
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
  v_clearing uuid;
  v_open uuid[];
  v_due numeric;
  v_rest numeric := 0;
  v_left numeric;
  v_part numeric;
  v_parts jsonb := '[]';
  v_payments jsonb := '[]';
  v_entry uuid;
  v_id uuid;
  d jsonb;
begin
  perform app.require_finance(v.company_id, case p_kind when 'invoice' then 'sales.post' else 'purchases.post' end);
  if p_contact_id is null then
    raise exception 'Choose the contact whose % this pays.', p_kind || 's' using errcode = '23514';
  end if;
  select name into v_name from public.ledgra_contacts where id = p_contact_id and company_id = v.company_id;
  select coalesce(array_agg(id order by place), '{}'), coalesce(sum(amount_due), 0) into v_open, v_due
  from app.open_documents(v, b.currency, p_kind, p_contact_id);
  if v.amount > v_due + 0.01 then
    if coalesce(current_setting('app.keeps_credit', true), '') <> 'on' then
      raise exception '% has open %s of % %, and this line is %. Record what is missing first, or keep the rest as their credit.',
        v_name, p_kind, to_char(v_due, 'FM999999999999990.00'), b.currency, to_char(v.amount, 'FM999999999999990.00')
        using errcode = '23514', detail = 'more_than_owed';
    end if;
    v_rest := v.amount - v_due;
    v_clearing := app.clearing_for_rest(v.company_id);
  end if;
  v_left := v.amount - v_rest;
  foreach v_id in array v_open loop
    exit when v_left <= 0;
    d := app.take_document(p_kind, v_id);
    -- A cent more than is owed goes with the last of them.
    v_part := case when v_left <= (d ->> 'amount_due')::numeric or v_id = v_open[cardinality(v_open)] then v_left else (d ->> 'amount_due')::numeric end;
    v_parts := v_parts || app.payment_parts(p_kind, d, v_part);
    v_payments := v_payments || jsonb_build_object('document_id', v_id, 'amount', v_part);
    v_left := v_left - v_part;
  end loop;
  if v_rest > 0 then
    v_parts := v_parts || app.part(v_step, 'money', -v_rest, jsonb_build_object('account_id', v_clearing));
  end if;
  v_entry := app.post_parts(v.company_id, p_entry || jsonb_build_object('contact_id', p_contact_id),
    v_parts || app.part(v_step, 'money', v.amount, jsonb_build_object('account_id', b.account_id)));
  for d in select * from jsonb_array_elements(v_payments) loop
    perform app.write_row('ledgra_' || p_kind || '_payments', jsonb_build_object('company_id', v.company_id,
      p_kind || '_id', d -> 'document_id', 'amount', d -> 'amount', 'payment_date', v.date, 'payment_method', 'bank_transfer',
      'reference', v.reference, 'notes', nullif(v.description, ''), 'account_id', b.account_id,
      'exchange_rate', p_entry -> 'exchange_rate', 'journal_entry_id', v_entry));
    perform app.settle(p_kind, (d ->> 'document_id')::uuid);
  end loop;
  if v_rest > 0 then
    perform app.keep_rest(v.company_id, p_kind, p_contact_id, v_rest, v.date, b.currency, (p_entry ->> 'exchange_rate')::numeric, v_clearing,
      jsonb_build_object('bank_line_id', v.id));
  end if;
  return v_entry;
end $$;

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
  update public.ledgra_bank_accounts a set balance = balance + p_amount
  where id = b.id and balance = (select coalesce(sum(app.signed_sum(txn_type, amount)), 0) from public.ledgra_bank_transactions
    where bank_account_id = b.id and status <> 'excluded');
end $$;

select app.offer('public.ledgra_post_bank_opening(uuid,date,numeric)', 'authenticated');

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

create or replace function app.name_ordered_goods(p_bill_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_bill_lines b set po_line_id = (
      select p.id from public.ledgra_purchase_order_lines p
      where p.po_id = h.purchase_order_id and coalesce(p.item_id = b.item_id, lower(trim(p.description)) = lower(trim(b.description)))
      order by p.position limit 1)
  from public.ledgra_bills h where h.id = p_bill_id and b.bill_id = h.id and h.purchase_order_id is not null
    and b.po_line_id is null and b.goods_receipt_line_id is null
$$;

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

create or replace function public.ledgra_set_up_company(
  p_company jsonb, p_accounts jsonb default '[]', p_tax_rates jsonb default '[]', p_modules jsonb default '{}',
  p_entries jsonb default '[]'
) returns public.ledgra_companies language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_companies := jsonb_populate_record(null::public.ledgra_companies, jsonb_strip_nulls(p_company));
  v_id uuid;
begin
  perform app.require_keys(p_company,
    '{id,workspace_id,name,legal_name,tax_id,industry,address,base_currency,fiscal_year_start,settings}');
  if not coalesce(v.workspace_id = any (app.my_workspaces('editor'))
    and v.workspace_id <> all (app.my_reduced_workspaces()), false)
  then
    raise exception 'Your role in this workspace doesn''t allow setting up a company.' using errcode = '42501';
  end if;

  insert into public.ledgra_companies (id, workspace_id, name, legal_name, tax_id, industry, address, base_currency,
    fiscal_year_start, settings, created_by)
  values (coalesce(v.id, gen_random_uuid()), v.workspace_id, trim(v.name), v.legal_name, v.tax_id, v.industry, v.address,
    coalesce(v.base_currency, 'USD'), coalesce(v.fiscal_year_start, 1), coalesce(v.settings, '{}'), auth.uid())
  on conflict (id) do nothing returning id into v_id;
  if v_id is null then
    select * into v from public.ledgra_companies where id = v.id and created_by = auth.uid();
    if v.id is null then raise exception 'This company exists already.' using errcode = 'PT409'; end if;
    return v;
  end if;

  update public.ledgra_companies set modules = p_modules where id = v_id;
  insert into public.ledgra_module_prefs (user_id, company_id, enabled) values (auth.uid(), v_id, p_modules)
  on conflict (user_id, company_id) do update set enabled = excluded.enabled, developer_mode = false;

  insert into public.ledgra_accounts (company_id, code, name, account_type, sub_type, is_system, description, position)
  select v_id, a.code, a.name, a.account_type, a.sub_type, coalesce(a.is_system, false), a.description, n
  from jsonb_array_elements(p_accounts) with ordinality l (account, n)
  cross join lateral jsonb_populate_record(null::public.ledgra_accounts, account) a;

  insert into public.ledgra_tax_rates (company_id, name, rate, tax_class, direction, tax_type, region, is_default, position,
    output_account_id, input_account_id)
  select v_id, r.name, r.rate, coalesce(r.tax_class, 'standard'), coalesce(r.direction, 'both'), r.tax_type, r.region,
    coalesce(r.is_default, false), n, app.default_account(v_id, 'output_tax'), app.default_account(v_id, 'input_tax')
  from jsonb_array_elements(p_tax_rates) with ordinality l (rate, n)
  cross join lateral jsonb_populate_record(null::public.ledgra_tax_rates, l.rate) r;

  insert into public.ledgra_number_sequences (company_id, sequence_type, prefix, next_number)
  values (v_id, 'invoice', 'INV-', 1001), (v_id, 'bill', 'BILL-', 1001), (v_id, 'journal', 'JE-', 1001),
    (v_id, 'expense', 'EXP-', 1001)
  on conflict (company_id, sequence_type) do nothing;

  perform app.begin_books(v_id, p_entries);

  select * into v from public.ledgra_companies where id = v_id;
  return v;
end $$;

select app.offer('public.ledgra_set_up_company(jsonb,jsonb,jsonb,jsonb,jsonb)', 'authenticated');

create or replace function app.settle_credit(p_kind text, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_used record;
  d jsonb := app.take_document(p_kind, p_id);
  v_total constant numeric := coalesce(d ->> 'amount', d ->> 'total');
begin
  execute format('select coalesce(sum(amount) filter (where bank_account_id is null), 0) as applied,
    coalesce(sum(amount) filter (where bank_account_id is not null), 0) as refunded from public.ledgra_credit_uses where %I = $1', p_kind || '_id')
  into v_used using p_id;
  d := jsonb_build_object('id', p_id, 'amount_applied', v_used.applied + case p_kind when 'vendor_credit' then v_used.refunded else 0 end,
    'status', case when v_total - v_used.applied - v_used.refunded <= app.smallest_amount(d ->> 'currency') / 2 then 'closed' else 'open' end);
  if p_kind <> 'vendor_credit' then d := d || jsonb_build_object('amount_refunded', v_used.refunded); end if;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), d);
end $$;

create or replace function public.ledgra_statement(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  s public.ledgra_customer_statements;
begin
  select * into s from public.ledgra_customer_statements where id = p_id;
  if auth.uid() is not null then perform app.require_finance(s.company_id, 'sales.view'); end if;
  return jsonb_build_object('statement', to_jsonb(s),
    'company', (select to_jsonb(c) from public.ledgra_companies c where id = s.company_id),
    'contact', (select to_jsonb(c) from public.ledgra_contacts c where id = s.contact_id),
    -- What the customer could still set off at its end, and isn't part of what their invoices come to.
    'credit', (select coalesce(sum(rest), 0) from (
      select amount_remaining + (select coalesce(sum(amount), 0) from public.ledgra_credit_uses where credit_note_id = c.id and date > s.period_end) as rest,
        currency, issue_date from public.ledgra_credit_notes c where contact_id = s.contact_id and status not in ('draft', 'void')
      union all
      select amount_remaining + (select coalesce(sum(amount), 0) from public.ledgra_credit_uses where retainer_id = r.id and date > s.period_end),
        currency, issue_date from public.ledgra_retainers r where contact_id = s.contact_id and status not in ('draft', 'void')
    ) open where currency = s.currency and issue_date <= s.period_end),
    'moves', (select coalesce(jsonb_agg(to_jsonb(m) order by date, sort, number collate "C"), '[]') from app.customer_moves(s.contact_id) m
      where m.currency = s.currency and m.date between s.period_start and s.period_end));
end $$;

select app.offer('public.ledgra_statement(uuid)', 'authenticated');

create or replace function app.payment_parts(p_kind text, d jsonb, p_amount numeric) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_due constant numeric := d ->> 'amount_due';
  v_settled constant numeric := least(p_amount, v_due);
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
begin
  if coalesce(p_amount, 0) <= 0 then
    raise exception 'Payment amount must be greater than zero' using errcode = '23514';
  elsif d ->> 'status' in ('void', 'cancelled') then
    raise exception 'Cannot apply payment to a % %', replace(d ->> 'status', 'void', 'voided'), p_kind using errcode = 'PT409';
  elsif p_kind = 'bill' and d ->> 'status' = 'draft' then
    raise exception 'Draft bills cannot be paid' using errcode = 'PT409';
  elsif p_amount > v_due + app.smallest_amount(d ->> 'currency') then
    raise exception 'Payment (%) exceeds balance due (%)', to_char(p_amount, 'FM999999999999990.00'), to_char(v_due, 'FM999999999999990.00')
      using errcode = '23514', detail = 'more_than_owed';
  end if;
  return app.part(v_step, case p_kind when 'invoice' then 'receivable' else 'payable' end, v_settled, jsonb_build_object(
      'contact_id', d -> 'contact_id', 'account_id', app.control_account(p_kind, d),
      'base', app.booked_part((d ->> 'company_id')::uuid, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_settled)))
    || app.part(v_step, 'rounding', p_amount - v_settled);
end $$;

create or replace function app.use_credit(p_kind text, p_id uuid, p_use jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  c jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := c ->> 'company_id';
  v_target constant text := case p_kind when 'vendor_credit' then 'bill' else 'invoice' end;
  v_is_refund constant boolean := p_use ->> 'bank_account_id' is not null;
  v_step constant text := case when v_is_refund and p_kind = 'vendor_credit' then 'vendor_credit_refunded'
    when v_is_refund then 'customer_credit_refunded' when p_kind = 'vendor_credit' then 'vendor_credit_applied'
    else 'customer_credit_applied' end;
  v_left constant numeric := c ->> 'amount_remaining';
  v_amount numeric := round((p_use ->> 'amount')::numeric, app.booked_digits(c ->> 'currency'));
  d jsonb;
  v_date constant date := coalesce((p_use ->> 'date')::date, (now() at time zone 'utc')::date);
  v_id constant uuid := gen_random_uuid();
  v_entry uuid;
  v_parts jsonb;
begin
  if coalesce(v_amount, 0) <= 0 then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif c ->> 'status' <> 'open' then
    raise exception 'This credit is %.', c ->> 'status' using errcode = 'PT409';
  elsif v_amount - v_left > app.smallest_amount(c ->> 'currency') then
    raise exception 'Amount exceeds available credit ($%)', to_char(v_left, 'FM999999999999990.00') using errcode = '23514';
  end if;
  v_amount := least(v_amount, v_left);
  if not v_is_refund then
    d := app.take_document(v_target, (p_use ->> (v_target || '_id'))::uuid);
    if d ->> 'company_id' <> c ->> 'company_id' or d ->> 'contact_id' is distinct from c ->> 'contact_id' then
      raise exception 'The credit belongs to someone else.' using errcode = '23514';
    elsif d ->> 'currency' <> c ->> 'currency' then
      raise exception 'The credit is in %, the % in %.', c ->> 'currency', v_target, d ->> 'currency' using errcode = '23514';
    elsif d ->> 'status' in ('draft', 'void', 'cancelled') then
      raise exception 'This % is %.', v_target, d ->> 'status' using errcode = 'PT409';
    elsif v_amount - (d ->> 'amount_due')::numeric > app.smallest_amount(c ->> 'currency') then
      raise exception 'Amount exceeds selected % balance.', v_target using errcode = '23514';
    end if;
    v_amount := least(v_amount, (d ->> 'amount_due')::numeric);
  end if;

  v_parts := app.part(v_step, 'credit', v_amount, jsonb_build_object('account_id', app.control_account(p_kind, c), 'base', app.booked_part(v_company, (c ->> 'exchange_rate')::numeric,
      (c ->> 'amount_applied')::numeric + coalesce((c ->> 'amount_refunded')::numeric, 0), v_amount)))
    || case when v_is_refund then app.part(v_step, 'money', v_amount, jsonb_build_object('account_id', app.money_account(v_company, p_use)))
      else app.part(v_step, case v_target when 'bill' then 'payable' else 'receivable' end, v_amount,
        jsonb_build_object('account_id', app.control_account(v_target, d), 'base', app.booked_part(v_company, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_amount))) end;
  v_entry := app.post_parts(v_company, jsonb_build_object('date', v_date,
      'description', case when v_is_refund then 'Refund of ' || (c ->> 'number') else format('%s applied to %s', c ->> 'number', d ->> 'number') end,
      'reference', coalesce(nullif(p_use ->> 'reference', ''), c ->> 'number'), 'source_type', 'credit_use', 'source_id', v_id,
      'currency', c ->> 'currency', 'contact_id', c ->> 'contact_id', 'exchange_rate', case when c ->> 'exchange_rate' is not null then
        coalesce((p_use ->> 'exchange_rate')::numeric, app.exchange_rate(v_company, c ->> 'currency', v_date), (c ->> 'exchange_rate')::numeric) end),
    v_parts);
  perform app.write_row('ledgra_credit_uses', jsonb_build_object('id', v_id, 'company_id', v_company, p_kind || '_id', p_id, 'amount', v_amount,
      'date', v_date, 'reference', nullif(trim(p_use ->> 'reference'), ''), 'journal_entry_id', v_entry)
    || case when v_is_refund then jsonb_build_object('bank_account_id', p_use ->> 'bank_account_id')
      else jsonb_build_object(v_target || '_id', d ->> 'id') end);
  perform app.settle_credit(p_kind, p_id);
  if not v_is_refund then perform app.settle(v_target, (d ->> 'id')::uuid); end if;
  return v_id;
end $$;

create or replace function public.ledgra_move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_step((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, p_kind, p_status);
  -- What left the stock is booked, and so is what comes back.
  if p_kind = 'delivery_note' and p_status = 'cancelled' and app.document_row(p_kind, p_id) ->> 'status' in ('shipped', 'delivered') then
    perform app.require_finance((app.document_row(p_kind, p_id) ->> 'company_id')::uuid, 'sales.post');
  end if;
  perform app.move_document(p_kind, p_id, p_status, p_details);
  return app.document_row(p_kind, p_id);
end $$;

select app.offer('public.ledgra_move_document(text,uuid,text,jsonb)', 'authenticated');

create or replace function app.save_document(p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  k record;
  v_base text;
  v_old jsonb;
  v_row jsonb := p_document || jsonb_build_object('company_id', p_company_id);
  v_day jsonb;
  v_lines jsonb := p_lines;
  v_line jsonb;
  v_id uuid := p_document ->> 'id';
  v_kept uuid[];
  v_bought jsonb;
begin
  select d.*, n.table_name, n.column_name into k
  from app.document_kinds d join app.numbered n on n.sequence_type = d.kind where d.kind = p_kind;
  if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  select base_currency into strict v_base from public.ledgra_companies where id = p_company_id;

  if v_id is not null then
    execute format('select to_jsonb(t) from public.%I t where id = $1 and company_id = $2 for update', k.table_name)
    into v_old using v_id, p_company_id;
    if v_old is null then
      raise exception '% not found', k.label using errcode = 'PT404';
    elsif v_old ->> 'status' <> 'draft' then
      raise exception 'Only draft %s can be edited', lower(k.label) using errcode = 'PT409';
    end if;
  end if;
  if coalesce(trim(v_row ->> k.column_name), '') = '' then
    v_row := v_row - k.column_name;
    if v_old is null then
      v_row := v_row || jsonb_build_object(k.column_name, app.next_number(p_company_id, p_kind, k.prefix));
    end if;
  end if;
  if v_old is null then v_row := '{"status": "draft"}' || v_row; end if;

  if exists (select from pg_attribute where attrelid = ('public.' || k.table_name)::regclass and attname = 'exchange_rate') then
    if k.kind <> 'goods_receipt' then
      v_row := v_row || jsonb_build_object('currency', coalesce(nullif(v_row ->> 'currency', ''), v_old ->> 'currency', v_base));
      if v_row ->> 'currency' = v_base then
        v_row := v_row || '{"exchange_rate": null}';
      elsif coalesce(v_row ->> 'exchange_rate', '') = '' and (v_old is null or p_document ? 'exchange_rate' or v_old ->> 'currency' <> v_row ->> 'currency') then
        -- Without a rate of its own, a document is booked at that of its day.
        v_day := coalesce(v_old, '{}') || jsonb_strip_nulls(v_row);
        v_row := v_row || jsonb_build_object('exchange_rate', app.exchange_rate(p_company_id, v_row ->> 'currency',
          coalesce(v_day ->> 'issue_date', v_day ->> 'order_date', v_day ->> 'payment_date', v_day ->> 'return_date', current_date::text)::date));
      end if;
    end if;
  end if;

  if k.is_priced and p_lines is not null then
    v_lines := app.price_lines(p_company_id, case when p_kind = 'sales_order' then (
      select coalesce(jsonb_agg(l - 'discount_pct' || jsonb_build_object('discount_percent', coalesce(l -> 'discount_pct', l -> 'discount_percent')) order by n), '[]')
      from jsonb_array_elements(p_lines) with ordinality x (l, n)) else p_lines end, app.booked_digits(v_row ->> 'currency'));
    if v_lines <> '[]' then
      v_row := v_row || (
        select jsonb_build_object('subtotal', sum(l.amount), 'discount_total', sum(l.discount_amount), 'tax_total', sum(l.tax_amount),
          'total', sum(l.amount + l.tax_amount))
        from jsonb_populate_recordset(null::app.document_line, v_lines) l);
    end if;
  end if;
  v_id := app.write_row(k.table_name, v_row);

  if v_lines is not null and k.lines_table is not null then
    v_bought := app.what_is_bought(v_id);
    -- A line that stays keeps its id, since others may name it.
    execute format('delete from public.%1$I where %2$I = $1 and id <> all ($2)', k.lines_table, k.parent_column)
    using v_id, (select coalesce(array_agg((l ->> 'id')::uuid) filter (where l ->> 'id' is not null), '{}') from jsonb_array_elements(v_lines) l);
    execute format('select array_agg(id) from public.%1$I where %2$I = $1', k.lines_table, k.parent_column) into v_kept using v_id;
    for v_line in select l || jsonb_build_object('position', n - 1, 'company_id', p_company_id, k.parent_column, v_id)
      from jsonb_array_elements(v_lines) with ordinality x (l, n) order by n
    loop
      if not coalesce((v_line ->> 'id')::uuid = any (v_kept), false) then v_line := v_line - 'id'; end if;
      if p_kind = 'sales_order' then
        v_line := v_line - 'discount_percent' || jsonb_build_object('discount_pct', v_line -> 'discount_percent');
      end if;
      perform app.write_row(k.lines_table, v_line);
    end loop;
    -- Whoever agreed to chairs didn't agree to a holiday at the same price.
    if v_bought <> app.what_is_bought(v_id) then perform app.end_requests(v_id); end if;
  end if;

  if p_kind = 'sales_return' and v_lines is not null then
    update public.ledgra_sales_return_lines set amount = round(quantity * unit_price, 4) where return_id = v_id;
    update public.ledgra_sales_returns set refund_amount = (
      select coalesce(sum(quantity * unit_price + tax_amount), 0) from public.ledgra_sales_return_lines where return_id = v_id) where id = v_id;
  elsif p_kind = 'bill' and v_lines is not null then
    perform app.name_ordered_goods(v_id);
  elsif p_kind = 'payment_run' and v_lines is not null then
    update public.ledgra_payment_run_lines l set vendor_id = b.contact_id from public.ledgra_bills b where b.id = l.bill_id and l.run_id = v_id;
    update public.ledgra_payment_runs set (total_amount, line_count) = (
      select coalesce(sum(amount), 0), count(*) from public.ledgra_payment_run_lines where run_id = v_id) where id = v_id;
  end if;
  return v_id;
end $$;

create or replace function app.move_document(p_kind text, p_id uuid, p_status text, p_details jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_from constant text := d ->> 'status';
  v_due constant numeric := d ->> 'amount_due';
  v_today constant date := (now() at time zone 'utc')::date;
  v jsonb := '{}';
  v_note uuid;
  v_parts jsonb;
begin
  if v_from = p_status then return; end if;
  if p_status = 'void' and p_kind <> 'payment_run' then
    if coalesce((d ->> 'amount_paid')::numeric, 0) + coalesce((d ->> 'amount_applied')::numeric, 0) + coalesce((d ->> 'amount_refunded')::numeric, 0) > 0 then
      raise exception '% is paid or used in part. Take that back first.', d ->> 'number' using errcode = 'PT409';
    end if;
    if p_kind = 'invoice' then perform app.refuse_credited(p_id); end if;
    if d ->> 'journal_entry_id' is not null then
      perform app.take_entry_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason', (p_details ->> 'date')::date);
    end if;
  end if;

  case p_kind || ' ' || p_status
  when 'invoice sent' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_invoice(p_id), 'sent_at', now()); end if;
  when 'invoice paid' then
    if v_from = 'draft' then perform app.move_document(p_kind, p_id, 'sent'); end if;
    if v_due > app.smallest_amount(d ->> 'currency') then
      perform app.record_payment('invoice', p_id, jsonb_build_object('amount', v_due, 'payment_date', v_today, 'payment_method', 'manual',
        'reference', 'Marked paid') || p_details);
      return;
    end if;
    v := jsonb_build_object('paid_at', now());
  when 'bill awaiting_payment' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_bill(p_id)); end if;
  when 'credit_note open' then
    if v_from = 'draft' then v := jsonb_build_object('journal_entry_id', app.post_credit_note(p_id)); end if;
  when 'retainer open', 'vendor_credit open' then
    if v_from = 'draft' then
      v := jsonb_build_object('journal_entry_id', app.post_parts(v_company, jsonb_build_object('date', d ->> 'issue_date',
          'description', case p_kind when 'retainer' then 'Retainer ' else 'Vendor credit ' end || (d ->> 'number'), 'reference', d ->> 'number',
          'source_type', p_kind, 'source_id', p_id, 'currency', d ->> 'currency', 'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        app.part(p_kind, 'credit', (d ->> 'amount')::numeric) || app.part(p_kind, case p_kind when 'retainer' then 'money' else 'cost' end,
          (d ->> 'amount')::numeric, jsonb_build_object('account_id', coalesce(app.money_account(v_company, p_details), (d ->> 'account_id')::uuid)))));
    end if;
  when 'delivery_note shipped' then
    update public.ledgra_delivery_notes set ship_date = coalesce((p_details ->> 'date')::date, ship_date, v_today) where id = p_id;
    v := jsonb_build_object('journal_entry_id', app.ship_delivery_note(p_id));
  when 'delivery_note delivered' then
    v := jsonb_build_object('delivered_date', greatest(v_today, (d ->> 'ship_date')::date));
  when 'delivery_note cancelled' then
    if v_from in ('shipped', 'delivered') then perform app.take_delivery_back(p_id, (p_details ->> 'date')::date); end if;
  when 'goods_receipt posted' then
    v := jsonb_build_object('journal_entry_id', app.post_goods_receipt(p_id), 'posted_at', now());
  when 'goods_receipt cancelled' then
    if v_from = 'posted' then perform app.post_goods_receipt(p_id, -1, (p_details ->> 'date')::date); end if;
  when 'sales_return received' then
    v := jsonb_build_object('journal_entry_id', app.receive_return(p_id), 'received_at', now());
  when 'purchase_order cancelled' then
    if exists (select from public.ledgra_purchase_order_lines l, app.unbilled_goods(l.id) u where l.po_id = p_id and u.quantity < 0) then
      raise exception 'Goods of this order are billed and still to come. Void the bill first.' using errcode = 'PT409';
    end if;
  when 'sales_return refunded' then
    if exists (select from public.ledgra_invoices where id = (d ->> 'original_invoice_id')::uuid and status in ('void', 'cancelled')) then
      raise exception 'The invoice of this return is void, so nothing was paid for the goods.' using errcode = 'PT409';
    end if;
    if d ->> 'refund_method' = 'credit_note' then
      v_note := app.save_document(v_company, 'credit_note', jsonb_build_object('contact_id', d -> 'contact_id', 'invoice_id', d -> 'original_invoice_id',
        'reason', trim(format('RMA %s: %s', d ->> 'number', d ->> 'reason')), 'issue_date', d -> 'return_date', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate'),
        app.returned_lines(p_id));
      v := jsonb_build_object('refund_credit_note_id', v_note);
    else
      v_parts := app.sales_parts('return_repaid', 'Return ' || (d ->> 'number'), app.returned_lines(p_id), 0, 0);
      perform app.post_parts(v_company, jsonb_build_object('date', coalesce((p_details ->> 'date')::date, v_today), 'description', 'Refund of return ' || (d ->> 'number'),
          'reference', d ->> 'number', 'source_type', 'sales_return', 'source_id', p_id, 'source_step', 'refunded', 'currency', d -> 'currency',
          'exchange_rate', d -> 'exchange_rate', 'contact_id', d -> 'contact_id'),
        v_parts || app.part('return_repaid', 'money', (select sum((p ->> 'amount')::numeric) from jsonb_array_elements(v_parts) p),
          jsonb_build_object('account_id', app.money_account(v_company, p_details))));
    end if;
  when 'payment_run processed' then
    v := jsonb_build_object('journal_entry_id', app.process_payment_run(p_id), 'processed_at', now());
  when 'payment_run void' then
    perform app.take_payments_back((d ->> 'journal_entry_id')::uuid, p_details ->> 'reason', (p_details ->> 'date')::date);
  else null;
  end case;
  perform app.write_row((select table_name from app.numbered where sequence_type = p_kind), v || jsonb_build_object('id', p_id, 'status', p_status));
end $$;

create or replace function public.ledgra_save_leave(p_company_id uuid, p_leave jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_leave jsonb;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  if jsonb_array_length(p_leave) > 100 then raise exception 'At most 100 times away at once.' using errcode = '22023'; end if;
  for v_leave in select value from jsonb_array_elements(p_leave) loop
    perform app.require_keys(v_leave, '{id,employee_id,leave_type_id,start_date,end_date,days,unpaid,notes}');
    if v_leave ->> 'id' is not null and not exists (
      select from public.ledgra_leave_records where id = (v_leave ->> 'id')::uuid and company_id = p_company_id)
    then
      raise exception 'This leave no longer exists.' using errcode = 'PT404';
    elsif (v_leave ->> 'days')::numeric = 0 then
      delete from public.ledgra_leave_records where id = (v_leave ->> 'id')::uuid;
    else
      perform app.write_row('ledgra_leave_records', v_leave || jsonb_build_object('company_id', p_company_id));
    end if;
  end loop;
end $$;

select app.offer('public.ledgra_save_leave(uuid,jsonb)', 'authenticated');

create or replace function app.guard_leave() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_leave_records;
begin
  if auth.uid() is not null and not new.company_id = any (app.my_finance_companies('payroll.edit')) then return new; end if;
  select * into v from public.ledgra_leave_records
  where company_id = new.company_id and employee_id = new.employee_id and id <> new.id
    and start_date <= new.end_date and end_date >= new.start_date
    -- Two halves of one day may each be a leave.
    and not (start_date = end_date and new.start_date = new.end_date and days + new.days <= 1)
  order by start_date limit 1;
  if v.id is not null then
    raise exception '% from % to % is recorded already.',
      coalesce((select name from public.ledgra_leave_types where id = v.leave_type_id), 'Leave'), v.start_date, v.end_date using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.posted_openings(p_company_id uuid) returns table (account_id uuid, amount numeric)
language sql stable security definer set search_path = '' as $$
  select l.account_id, sum(l.base_debit - l.base_credit)
  from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
  where e.company_id = p_company_id and e.source_type in ('bank_opening', 'inventory_opening') and e.is_posted and e.reversal_id is null
    and l.account_id is distinct from app.default_account(p_company_id, 'opening_balance_equity')
  group by 1
$$;

create or replace function public.ledgra_posted_openings(p_company_id uuid) returns table (account_id uuid, name text, amount numeric)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'accounting.view');
  return query select o.account_id, a.name, o.amount from app.posted_openings(p_company_id) o join public.ledgra_accounts a on a.id = o.account_id order by a.code, a.name;
end $$;

select app.offer('public.ledgra_posted_openings(uuid)', 'authenticated');

create or replace function app.without_posted_openings(p_company_id uuid, p_lines jsonb) returns jsonb
language sql stable security definer set search_path = '' as $$
  with lines as (
    select line, n, (line ->> 'account_id')::uuid in (select account_id from app.posted_openings(p_company_id)) as is_known,
      coalesce((line ->> 'debit')::numeric, 0) - coalesce((line ->> 'credit')::numeric, 0) as amount
    from jsonb_array_elements(p_lines) with ordinality x (line, n)
  ), known as (select sum(amount) as amount from lines where is_known)
  select coalesce(jsonb_agg(line order by n) filter (where not is_known), '[]') || coalesce((
    select jsonb_build_array(jsonb_build_object('account_id', app.default_account(p_company_id, 'opening_balance_equity'),
      case when amount > 0 then 'debit' else 'credit' end, abs(amount))) from known where amount <> 0), '[]')
  from lines
$$;

create or replace function app.import_entry(p_company_id uuid, p_kind text, p_entry jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_type constant text := case p_kind when 'opening' then 'opening_balance' else 'migration' end;
  v_step constant text := coalesce(p_entry ->> 'import_key', '');
begin
  if app.entry_of(p_company_id, v_type, p_company_id, v_step) is not null then
    return case p_kind when 'opening' then 'opening balances stand already' else 'entry already exists' end;
  end if;
  perform app.post_entry(p_company_id, p_entry - '{import_key,lines,created_by}'::text[]
    || jsonb_build_object('source_type', v_type, 'source_id', p_company_id, 'source_step', v_step),
    case p_kind when 'opening' then app.without_posted_openings(p_company_id, p_entry -> 'lines') else p_entry -> 'lines' end);
  return null;
end $$;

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
  -- What is paid on top of it is kept for the contact, where the caller asked for that.
  v_rest constant numeric := case when (p_payment ->> 'keeps_rest')::boolean then greatest(v_amount - (d ->> 'amount_due')::numeric, 0) else 0 end;
  v_parts constant jsonb := app.payment_parts(p_kind, d, v_amount - v_rest);
  v_clearing uuid;
  v_id constant uuid := coalesce((p_payment ->> 'id')::uuid, gen_random_uuid());
  v_entry uuid;
  v_is_known boolean;
begin
  execute format('select exists (select from public.%I where id = $1)', 'ledgra_' || p_kind || '_payments') into v_is_known using v_id;
  if v_is_known then raise exception 'This payment is recorded already.' using errcode = 'PT409'; end if;
  if d ->> 'status' = 'draft' then
    perform app.move_document(p_kind, p_id, 'sent');
  end if;
  if v_rest > 0 then v_clearing := app.clearing_for_rest(v_company); end if;
  v_entry := app.post_parts(v_company, jsonb_build_object('date', v_date, 'description', format('Payment for %s %s', p_kind, d ->> 'number'),
      'reference', coalesce(nullif(p_payment ->> 'reference', ''), d ->> 'number'), 'source_type', p_kind || '_payment', 'source_id', v_id,
      'currency', v_currency, 'exchange_rate', v_rate, 'contact_id', d ->> 'contact_id'),
    v_parts || app.part(case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end, 'money', v_amount,
        jsonb_build_object('account_id', v_account))
      || app.part(case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end, 'money', -v_rest,
        jsonb_build_object('account_id', v_clearing)));
  perform app.write_row('ledgra_' || p_kind || '_payments', jsonb_build_object('id', v_id, 'company_id', v_company, p_kind || '_id', p_id,
    'amount', v_amount - v_rest, 'payment_date', v_date, 'payment_method', nullif(trim(p_payment ->> 'payment_method'), ''),
    'reference', nullif(trim(p_payment ->> 'reference'), ''), 'notes', nullif(trim(p_payment ->> 'notes'), ''),
    'account_id', coalesce(v_account, app.posting_account(v_company, 'clearing')), 'exchange_rate', v_rate, 'journal_entry_id', v_entry));
  perform app.settle(p_kind, p_id);
  if v_rest > 0 then
    perform app.keep_rest(v_company, p_kind, (d ->> 'contact_id')::uuid, v_rest, v_date, v_currency, v_rate, v_clearing, jsonb_build_object('payment_id', v_id));
  end if;
  return v_id;
end $$;

create or replace function app.clearing_for_rest(p_company_id uuid) returns uuid language plpgsql stable security definer set search_path = '' as $$
declare v_clearing constant uuid := app.posting_account(p_company_id, 'clearing');
begin
  if v_clearing is null or exists (select from public.ledgra_bank_accounts where company_id = p_company_id and account_id = v_clearing) then
    raise exception 'Choose a clearing account of its own under Settings first: what is paid too much passes through it.' using errcode = '23514';
  end if;
  return v_clearing;
end $$;

create or replace function app.keep_rest(
  p_company_id uuid, p_kind text, p_contact_id uuid, p_amount numeric, p_date date, p_currency text, p_rate numeric, p_clearing uuid, p_from jsonb
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_credit constant text := case p_kind when 'invoice' then 'retainer' else 'vendor_credit' end;
  v_id uuid;
begin
  if p_contact_id is null then
    raise exception 'Nobody is named whose credit this would be.' using errcode = '23514';
  end if;
  v_id := app.save_document(p_company_id, v_credit, jsonb_strip_nulls(jsonb_build_object('contact_id', p_contact_id, 'issue_date', p_date,
    'currency', p_currency, 'exchange_rate', p_rate, 'amount', p_amount,
    case p_kind when 'invoice' then 'description' else 'reason' end, 'Paid more than was owed')));
  perform app.move_document(v_credit, v_id, 'open', jsonb_build_object('account_id', p_clearing));
  perform app.write_row('ledgra_' || v_credit || 's', p_from || jsonb_build_object('id', v_id));
end $$;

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
  elsif v_known ->> (p_kind || '_id') <> p_id::text
    or (v_known ->> 'amount')::numeric <> (p_payment ->> 'amount')::numeric and not coalesce((p_payment ->> 'keeps_rest')::boolean, false) then
    raise exception 'This payment is recorded already. Look at the payments, then record another one.' using errcode = 'PT409';
  end if;
  return app.document_row(p_kind, p_id);
end $$;

select app.offer('public.ledgra_record_payment(text,uuid,jsonb)', 'authenticated');

create or replace function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_day date;
  d jsonb;
begin
  if p_kind = 'bill' then
    select company_id, bill_id as document_id, journal_entry_id, payment_run_id, to_jsonb(p) as payment into v from public.ledgra_bill_payments p where id = p_payment_id;
  else
    select company_id, invoice_id as document_id, journal_entry_id, null::uuid as payment_run_id, to_jsonb(p) as payment into v from public.ledgra_invoice_payments p where id = p_payment_id;
  end if;
  perform app.require_finance(v.company_id, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if exists (select from public.ledgra_journal_entries where id = v.journal_entry_id and source_type = 'bank_txn') then
    raise exception 'This was paid by a line of the bank. Take that line back under Transactions, and the payment goes with it.'
      using errcode = 'PT409';
  elsif v.payment_run_id is not null then
    raise exception 'This was paid in a payment run. Void the run instead.' using errcode = 'PT409';
  end if;
  -- What was paid on top goes back with it.
  perform app.move_document('retainer', id, 'void', jsonb_build_object('date', p_date)) from public.ledgra_retainers where payment_id = p_payment_id and status <> 'void';
  perform app.move_document('vendor_credit', id, 'void', jsonb_build_object('date', p_date)) from public.ledgra_vendor_credits where payment_id = p_payment_id and status <> 'void';
  d := app.take_document(p_kind, v.document_id);
  if v.journal_entry_id is not null then
    v_day := app.take_entry_back(v.journal_entry_id, p_reason, p_date);
    perform app.remember_settled(v_day, 'payment', v.payment);
  end if;
  if p_kind = 'bill' then delete from public.ledgra_bill_payments where id = p_payment_id;
  else delete from public.ledgra_invoice_payments where id = p_payment_id; end if;
  perform app.settle(p_kind, v.document_id);
  perform app.even_out(d, app.control_account(p_kind, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
    (app.document_row(p_kind, v.document_id) ->> 'amount_paid')::numeric);
end $$;

select app.offer('public.ledgra_delete_payment(text,uuid,text,date)', 'authenticated');

create or replace function app.take_delivery_back(p_id uuid, p_date date) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_delivery_notes;
  v_return text;
begin
  select * into strict v from public.ledgra_delivery_notes where id = p_id;
  select r.rma_number into v_return from public.ledgra_sales_returns r
  where r.original_invoice_id = v.invoice_id and exists (select from public.ledgra_stock_movements where source_id = r.id and source_type = 'sale_return') limit 1;
  if v_return is not null then
    raise exception 'Some of these goods came back with return %.', v_return using errcode = 'PT409';
  elsif p_date < v.ship_date then
    raise exception 'These goods left on %, so they can''t come back before.', v.ship_date using errcode = '23514';
  end if;
  perform app.move_stock(v.company_id, 'sale', jsonb_build_object('date', coalesce(p_date, app.open_day(v.company_id, v.ship_date)),
      'description', 'Taken back: delivery note ' || v.note_number, 'reference', v.note_number, 'source_type', 'delivery_note', 'source_id', v.id,
      'source_step', 'taken back'),
    (select coalesce(jsonb_agg(jsonb_build_object('item_id', item_id, 'warehouse_id', warehouse_id, 'quantity_delta', -quantity_delta,
        'unit_cost', unit_cost, 'source_line_id', source_line_id, 'description', description) order by created_at, id), '[]')
     from public.ledgra_stock_movements where source_id = p_id and source_type = 'sale' and quantity_delta < 0));
  update public.ledgra_sales_order_lines o set shipped_quantity = greatest(o.shipped_quantity - l.quantity, 0)
  from (select sales_order_line_id, sum(quantity) as quantity from public.ledgra_delivery_note_lines
    where delivery_note_id = p_id group by 1) l where o.id = l.sales_order_line_id;
  update public.ledgra_packages set status = 'cancelled' where delivery_note_id = p_id;
  update public.ledgra_sales_orders set status = 'partially_shipped' where id = v.sales_order_id and status = 'shipped';
  update public.ledgra_sales_orders o set status = 'confirmed' where id = v.sales_order_id and status = 'partially_shipped'
    and not exists (select from public.ledgra_sales_order_lines where order_id = o.id and shipped_quantity > 0);
end $$;

create or replace function app.my_module_prefs(p_company_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  if p_company_id is not null and not p_company_id = any (app.my_finance_companies()) then
    raise exception 'You can''t see this company.' using errcode = '42501';
  end if;
  -- Everybody begins with what was said of the company when it was set up.
  insert into public.ledgra_module_prefs (user_id, company_id, enabled)
  values (auth.uid(), p_company_id, coalesce((select modules from public.ledgra_companies where id = p_company_id), '{}'))
  on conflict (user_id, company_id) do update set updated_at = now() returning id into v_id;
  return v_id;
end $$;

create or replace function app.freeze_count(p_count_id uuid, p_line_ids uuid[]) returns integer language plpgsql security definer set search_path = '' as $$
declare v_lines integer;
begin
  update public.ledgra_stock_count_lines l set expected_quantity = greatest(x.quantity, 0), expected_unit_cost = x.cost,
    variance_quantity = coalesce(l.counted_quantity - x.quantity, 0), variance_value = coalesce(round((l.counted_quantity - x.quantity) * x.cost, 2), 0)
  from (
    select c.id, coalesce(s.avg_cost, 0) as cost, coalesce(s.quantity_on_hand, 0) - (
      select coalesce(sum(m.quantity_delta), 0) from public.ledgra_stock_movements m
      where m.item_id = c.item_id and m.warehouse_id = h.warehouse_id and m.movement_date > coalesce(c.counted_at, (h.count_date + 1)::timestamp at time zone 'utc')) as quantity
    from public.ledgra_stock_count_lines c join public.ledgra_stock_counts h on h.id = c.count_id
    left join public.ledgra_stock_locations s on s.item_id = c.item_id and s.warehouse_id = h.warehouse_id
    where c.count_id = p_count_id and c.id = any (p_line_ids)
  ) x where x.id = l.id;
  get diagnostics v_lines = row_count;
  return v_lines;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger refuse_second_bill before insert or update of bill_number, contact_id, status on public.ledgra_bills for each row
  when (new.status <> 'void') execute function app.refuse_second_bill();
