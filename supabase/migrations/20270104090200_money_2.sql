-- Where contacts are paid. Whoever sells reads and changes contacts, and has no part in this: it belongs to those who
-- buy, and stays where it is when contacts are merged. A record has the id of its contact.
create table public.ledgra_contact_bank_details (
  id uuid primary key,
  company_id uuid not null,
  bank_iban text,
  bank_bic text,
  bank_account_number text,
  bank_routing_number text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.tie_finance('public.ledgra_contact_bank_details');
alter table public.ledgra_contact_bank_details add constraint ledgra_contact_bank_details_id_fkey
  foreign key (id, company_id) references public.ledgra_contacts (id, company_id) on delete cascade;
insert into public.ledgra_contact_bank_details (id, company_id, bank_iban, bank_bic, bank_account_number, bank_routing_number)
select id, company_id, bank_iban, bank_bic, bank_account_number, bank_routing_number from public.ledgra_contacts
where concat(bank_iban, bank_bic, bank_account_number, bank_routing_number) <> '';
select app.protect_finance('public.ledgra_contact_bank_details', 'purchases.view', 'purchases.edit');
select app.audit_finance('public.ledgra_contact_bank_details', 'bank_details', 'purchases');
drop trigger guard_paid_account on public.ledgra_contacts;
alter table public.ledgra_contacts drop column bank_iban, drop column bank_bic, drop column bank_account_number, drop column bank_routing_number;
-- It named the dropped columns, and went with them.
do $$
declare
  v_table text;
begin
  foreach v_table in array '{ledgra_contacts,ledgra_contact_bank_details}'::text[] loop
    execute format('alter table public.%I add constraint modest_texts check (%s <= 200000) not valid', v_table, (
      select string_agg(format('coalesce(length(%I), 0)', attname), ' + ') from pg_attribute
      where attrelid = ('public.' || v_table)::regclass and attnum > 0 and not attisdropped and attgenerated = '' and atttypid = 'text'::regtype));
  end loop;
end $$;

-- Everyone chose among contacts and bank accounts, and read their balances and account numbers with them. Names are
-- enough for that (ledgra_names).
alter policy read_in_company on public.ledgra_contacts using (company_id = any ((select app.my_finance_companies('purchases.view')
  || app.my_finance_companies('banking.view') || app.my_finance_companies('accounting.view') || app.my_finance_companies('reports.view'))::uuid[]));
alter policy read_in_company on public.ledgra_bank_accounts using (company_id = any ((select app.my_finance_companies('accounting.view')
  || app.my_finance_companies('payroll.view'))::uuid[]));

-- A rate decides over what others owe and approve.
select app.audit_finance('public.ledgra_fx_rates', 'exchange_rate');

-- Whoever signs off a month types a name. The account they did it with stands beside it.
alter table public.ledgra_reconciliation_signoffs add column account_email text;
update public.ledgra_reconciliation_signoffs s set account_email = u.email from auth.users u where u.id = s.signed_off_by;

-- What stands on an invoice that was sent is no longer anyone's to change, its payment details least of all.
revoke update (template_id, footer) on public.ledgra_invoices from authenticated;
revoke insert, update on public.ledgra_invoice_templates from authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.guard_paid_account();

create or replace function public.ledgra_log_alert(p_company_id uuid, p_entity_id text, p_action text, p_changes jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v_attempts constant int := (select auto_heal_attempts from public.ledgra_archive_alerts where id::text = p_entity_id and company_id = p_company_id);
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if v_attempts is null or p_action <> 'archive_alert.force_heal' then
    raise exception 'There is nothing of this kind to note.' using errcode = '22023';
  end if;
  perform app.log_finance(p_company_id, 'archive_alert', p_entity_id, p_action, jsonb_build_object('previous_attempts', v_attempts));
end $$;

select app.offer('public.ledgra_log_alert(uuid,text,text,jsonb)', 'authenticated');

create or replace function app.base_digits(p_company_id uuid) returns int language sql stable security definer set search_path = '' as $$
  select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id
$$;

create or replace function app.follow_balance() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_sign constant int := tg_argv[0];
  v_digits constant int := app.base_digits(coalesce(new.company_id, old.company_id));
  v_old numeric := 0;
  v_new numeric := 0;
begin
  if tg_op <> 'INSERT' and old.status <> 'draft' then v_old := v_sign * round(old.amount_due / coalesce(old.exchange_rate, 1), v_digits); end if;
  if tg_op <> 'DELETE' and new.status <> 'draft' then v_new := v_sign * round(new.amount_due / coalesce(new.exchange_rate, 1), v_digits); end if;
  if tg_op = 'UPDATE' and old.contact_id = new.contact_id then
    if v_old <> v_new then
      update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new - v_old where id = new.contact_id;
    end if;
    return null;
  end if;
  if v_old <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance - v_old where id = old.contact_id; end if;
  if v_new <> 0 then update public.ledgra_contacts set outstanding_balance = outstanding_balance + v_new where id = new.contact_id; end if;
  return null;
end $$;

create or replace function app.recompute_commissions(p_company_id uuid, p_invoice_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_digits constant int := app.base_digits(p_company_id);
  v_upserts int;
  v_removed int;
begin
  with due as (
    select i.id, i.company_id, i.salesperson_id, p.id as plan_id, round(i.subtotal / coalesce(i.exchange_rate, 1), v_digits) as base, p.rate,
      date_trunc('month', i.paid_at at time zone 'utc')::date as month
    from public.ledgra_invoices i
    join public.ledgra_salespersons s on s.id = i.salesperson_id
    join public.ledgra_commission_plans p on p.id = s.commission_plan_id and p.is_active
    where i.company_id = p_company_id and i.status = 'paid' and (p_invoice_id is null or i.id = p_invoice_id)
  )
  insert into public.ledgra_commission_entries as e (company_id, salesperson_id, commission_plan_id, invoice_id, base_amount, commission_amount, period_start)
  select company_id, salesperson_id, plan_id, id, base, round(base * rate / 100, v_digits), coalesce(month, date_trunc('month', now())::date) from due
  on conflict (invoice_id, salesperson_id) do update set commission_plan_id = excluded.commission_plan_id, base_amount = excluded.base_amount,
    commission_amount = excluded.commission_amount, period_start = excluded.period_start
  where e.status = 'pending';
  get diagnostics v_upserts = row_count;
  delete from public.ledgra_commission_entries e
  where company_id = p_company_id and status = 'pending' and (p_invoice_id is null or invoice_id = p_invoice_id) and not exists (
    select from public.ledgra_invoices i
    join public.ledgra_salespersons s on s.id = i.salesperson_id
    join public.ledgra_commission_plans p on p.id = s.commission_plan_id and p.is_active
    where i.id = e.invoice_id and i.status = 'paid' and i.salesperson_id = e.salesperson_id);
  get diagnostics v_removed = row_count;
  return jsonb_build_object('plans', (select count(*) from public.ledgra_commission_plans where company_id = p_company_id and is_active),
    'upserts', v_upserts, 'removed', v_removed);
end $$;

create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(case when p_currency = c.base_currency then p_total else greatest(p_total / p_rate, p_total / known.rate, p_total / lately.rate,
    case when not coalesce(lately.has_stood, false) and set_rate.rate is null then p_total end) end, app.booked_digits(c.base_currency))
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  cross join lateral (select c.settings #> array['fx', 'manual_rates', p_currency] as rate) set_rate
  cross join lateral (
    select min(rate) filter (where rate_date > current_date - 31) as rate,
      bool_or(company_id is null or created_at < now() - interval '1 day') as has_stood
    from public.ledgra_fx_rates r
    where r.base_currency = c.base_currency and r.quote_currency = p_currency and (r.company_id is null or r.company_id = c.id)
  ) lately
  where c.id = p_company_id
$$;

create or replace function app.contact_sides(p_contact_id uuid) returns setof text
language sql stable security definer set search_path = '' as $$
  select 'purchases' where exists (select from public.ledgra_bills where contact_id = p_contact_id)
    or exists (select from public.ledgra_purchase_orders where contact_id = p_contact_id)
    or exists (select from public.ledgra_vendor_credits where contact_id = p_contact_id)
    or exists (select from public.ledgra_recurring_schedules where contact_id = p_contact_id and source_type = 'bill')
    or exists (select from public.ledgra_contact_bank_details where id = p_contact_id)
  union all
  select 'sales' where exists (select from public.ledgra_invoices where contact_id = p_contact_id)
    or exists (select from public.ledgra_sales_orders where contact_id = p_contact_id)
    or exists (select from public.ledgra_credit_notes where contact_id = p_contact_id)
    or exists (select from public.ledgra_retainers where contact_id = p_contact_id)
$$;

create or replace function public.ledgra_merge_contacts(p_source_id uuid, p_target_id uuid) returns setof public.ledgra_contacts
language plpgsql security definer set search_path = '' as $$
declare
  s public.ledgra_contacts;
  t public.ledgra_contacts;
  v record;
  v_number text;
begin
  select * into s from public.ledgra_contacts where id = p_source_id;
  select * into t from public.ledgra_contacts where id = p_target_id and company_id = s.company_id;
  if s.id is null then raise exception 'Contact not found' using errcode = 'PT404'; end if;
  -- What they are called is changed by anyone who sells or buys. Their papers say whose they are.
  if 'customer' in (s.contact_type, t.contact_type) or 'both' in (s.contact_type, t.contact_type)
    or exists (select from app.contact_sides(s.id) where contact_sides = 'sales')
  then
    perform app.require_finance(s.company_id, 'sales.post');
  end if;
  if 'vendor' in (s.contact_type, t.contact_type) or 'both' in (s.contact_type, t.contact_type)
    or exists (select from app.contact_sides(s.id) where contact_sides = 'purchases')
  then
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
    where c.contype = 'f' and c.confrelid = 'public.ledgra_contacts'::regclass and c.conrelid::regclass::text !~ 'ledgra_portal_|bank_details'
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

select app.offer('public.ledgra_merge_contacts(uuid,uuid)', 'authenticated');

create or replace function public.ledgra_names(p_company_id uuid, p_kind text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies()) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
  return case p_kind
    when 'contacts' then (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'company_id', company_id, 'name', name, 'display_name', display_name,
        'company_name', company_name, 'contact_type', contact_type, 'is_active', is_active) order by name, id), '[]')
      from public.ledgra_contacts where company_id = p_company_id)
    when 'bank_accounts' then (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'company_id', company_id, 'account_name', account_name,
        'account_id', account_id, 'currency', currency, 'is_active', is_active) order by account_name, id), '[]')
      from public.ledgra_bank_accounts where company_id = p_company_id) end;
end $$;

select app.offer('public.ledgra_names(uuid,text)', 'authenticated');

create or replace function public.ledgra_statement(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  s public.ledgra_customer_statements;
begin
  select * into s from public.ledgra_customer_statements where id = p_id;
  if auth.uid() is not null then perform app.require_finance(s.company_id, 'sales.view'); end if;
  return jsonb_build_object('statement', to_jsonb(s),
    'company', (select to_jsonb(c) from public.ledgra_companies c where id = s.company_id),
    'contact', (select to_jsonb(c) from public.ledgra_contacts c where id = s.contact_id),
    -- What the customer may still set off, and isn't part of what their invoices come to.
    'credit', (select coalesce(sum(rest), 0) from (
      select amount_remaining as rest, currency, issue_date from public.ledgra_credit_notes where contact_id = s.contact_id and status = 'open'
      union all select amount_remaining, currency, issue_date from public.ledgra_retainers where contact_id = s.contact_id and status not in ('draft', 'void')
    ) open where currency = s.currency and issue_date <= s.period_end),
    'moves', (select coalesce(jsonb_agg(to_jsonb(m) order by date, sort, number collate "C"), '[]') from app.customer_moves(s.contact_id) m
      where m.currency = s.currency and m.date between s.period_start and s.period_end));
end $$;

select app.offer('public.ledgra_statement(uuid)', 'authenticated');

create or replace function app.make_next(p_kind text, p_id uuid, p_to text) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  d jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := d ->> 'company_id';
  v_today constant date := (now() at time zone 'utc')::date;
  v_step constant text := p_kind || ' ' || p_to;
  v_terms int;
  v_next jsonb;
  v_lines jsonb;
  v_refusal text;
  v_id uuid;
begin
  select payment_terms into v_terms from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid;
  v_lines := case when v_step = 'delivery_note invoice' then app.delivered_lines(p_id)
    when v_step = 'sales_order delivery_note' then (
      select jsonb_agg(jsonb_build_object('item_id', item_id, 'description', description, 'quantity', quantity - shipped_quantity,
        'sales_order_line_id', id) order by position)
      from public.ledgra_sales_order_lines where order_id = p_id and quantity > shipped_quantity and fulfillment_method = 'stock')
    when v_step = 'invoice delivery_note' then app.undelivered_goods(p_id)
    else app.open_lines(p_kind, p_id, p_to) end;
  v_refusal := case
    when v_step in ('estimate invoice', 'estimate sales_order') then case
      when coalesce(d ->> 'converted_invoice_id', d ->> 'converted_sales_order_id') is not null then 'This estimate was already converted.'
      when d ->> 'status' not in ('accepted', 'sent') then 'Send the estimate first: only sent or accepted ones are converted.'
      when v_lines is null then 'This estimate has no lines.'
      when (d ->> 'expiry_date')::date < v_today then 'This estimate has expired.' end
    when v_step = 'sales_order invoice' then case
      when d ->> 'converted_invoice_id' is not null then 'Already converted'
      when d ->> 'status' = 'cancelled' then 'Cancelled orders cannot be converted'
      when not exists (select from public.ledgra_sales_order_lines where order_id = p_id) then 'Order has no lines'
      when v_lines is null then 'Everything on this order is invoiced with its delivery notes.' end
    when v_step = 'sales_order delivery_note' then case
      when d ->> 'status' = 'cancelled' then 'This order is cancelled.'
      when v_lines is null then 'Everything on this order is packed or shipped.' end
    when v_step = 'invoice delivery_note' then case when v_lines is null then 'Nothing on this invoice is still to leave the stock.' end
    when v_step = 'delivery_note invoice' then case
      when d ->> 'invoice_id' is not null then 'This delivery note is already invoiced.'
      when exists (
        select from public.ledgra_sales_orders o join public.ledgra_invoices v on v.id = o.converted_invoice_id
        where o.id = (d ->> 'sales_order_id')::uuid and v.status not in ('void', 'cancelled')
      ) then 'These goods were invoiced with their order.'
      when d ->> 'status' not in ('shipped', 'delivered') then 'Ship the delivery note before invoicing it.'
      when v_lines is null then 'This delivery note has no quantities to invoice.' end
    when v_step = 'purchase_order bill' then case
      when d ->> 'linked_bill_id' is not null then 'PO already has a linked bill'
      when not exists (select from public.ledgra_purchase_order_lines where po_id = p_id) then 'PO has no lines to convert'
      when d ->> 'status' = 'cancelled' then 'Cannot convert a cancelled PO'
      when d ->> 'status' = 'draft' then 'Send the PO before converting to a bill'
      when v_lines is null then 'Nothing on this PO was received that isn''t billed.' end
    else 'This can''t be made from the other.' end;
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409'; end if;

  v_next := jsonb_build_object('contact_id', d -> 'contact_id', 'notes', d -> 'notes') || case p_to
    when 'invoice' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(case when p_kind = 'delivery_note' then v_terms end, 30))
    when 'bill' then jsonb_build_object('issue_date', v_today, 'due_date', v_today + coalesce(v_terms, 30), 'purchase_order_id', p_id)
    when 'sales_order' then jsonb_build_object('issue_date', v_today, 'status', 'open', 'source_estimate_id', p_id)
    else jsonb_build_object(case p_kind when 'invoice' then 'invoice_id' else 'sales_order_id' end, p_id) end;
  if p_kind = 'delivery_note' then
    v_next := v_next || coalesce(
      (select jsonb_build_object('currency', currency, 'salesperson_id', salesperson_id, 'exchange_rate',
         coalesce(app.exchange_rate(v_company, currency, v_today), exchange_rate))
       from public.ledgra_sales_orders where id = (d ->> 'sales_order_id')::uuid),
      (select jsonb_build_object('currency', currency) from public.ledgra_contacts where id = (d ->> 'contact_id')::uuid), '{}');
  elsif p_to <> 'delivery_note' then
    v_next := v_next || jsonb_build_object('currency', d -> 'currency', 'terms', d -> 'terms',
        -- Each paper is booked at the rate of its own day.
        'exchange_rate', coalesce(app.exchange_rate(v_company, d ->> 'currency', v_today), (d ->> 'exchange_rate')::numeric))
      || case when d ? 'salesperson_id' then jsonb_build_object('salesperson_id', d -> 'salesperson_id') else '{}' end;
  end if;
  v_id := app.save_document(v_company, p_to, v_next, v_lines);

  case v_step
  when 'estimate invoice' then
    update public.ledgra_estimates set status = 'converted', converted_invoice_id = v_id where id = p_id;
  when 'estimate sales_order' then
    update public.ledgra_estimates set status = 'accepted', converted_sales_order_id = v_id where id = p_id;
  when 'sales_order invoice' then
    update public.ledgra_sales_orders set status = 'closed', converted_invoice_id = v_id where id = p_id;
  when 'delivery_note invoice' then
    update public.ledgra_delivery_notes set invoice_id = v_id where id = p_id;
  when 'purchase_order bill' then
    update public.ledgra_purchase_orders set linked_bill_id = v_id where id = p_id;
  else null;
  end case;
  return v_id;
end $$;

create or replace function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  -- A new expense brings its id along, so that one whose answer got lost isn't handed in twice.
  if exists (select from public.ledgra_expenses where id = (p_expense ->> 'new_id')::uuid and submitted_by = auth.uid()) then
    p_expense := p_expense || jsonb_build_object('id', p_expense -> 'new_id');
  end if;
  perform app.require_keys(p_expense, '{id,new_id,date,amount,tax_amount,currency,exchange_rate,description,category_account_id,'
    'payment_account_id,contact_id,notes,is_billable,project_id,receipt_url,receipt_hash,payment_source,policy_violations}');
  if p_expense ->> 'id' is not null then
    v_old := app.expense_for_change((p_expense ->> 'id')::uuid);
    if v_old.company_id <> p_company_id then raise exception 'Expense not found' using errcode = 'PT404'; end if;
    if v_old.submitted_by is distinct from auth.uid() and not v_old.id = any (app.my_documents_to_approve())
      and not p_company_id = any (app.my_finance_companies('purchases.edit') || app.my_finance_companies('expenses.approve')) then
      raise exception 'You may only change your own expenses.' using errcode = '42501';
    elsif v_old.status not in ('pending', 'rejected') then
      raise exception 'This expense is %, so it stays as it is. Reject it to have it changed.', v_old.status using errcode = 'PT409';
    end if;
  else
    perform app.lock_books(p_company_id);
    v_old.id := coalesce((p_expense ->> 'new_id')::uuid, gen_random_uuid());
    v_old.company_id := p_company_id;
    v_old.created_by := auth.uid();
    v_old.created_at := clock_timestamp();
    v_old.submitted_by := auth.uid();
    v_old.status := 'pending';
    v_old.tax_amount := 0;
    v_old.currency := v_base;
    v_old.is_billable := false;
    v_old.payment_source := 'personal_card';
    v_old.policy_violations := '[]';
  end if;
  v := jsonb_populate_record(v_old, p_expense);
  v.updated_at := now();
  v.description := trim(v.description);
  v.currency := upper(v.currency);
  v.amount := round(v.amount, app.booked_digits(v.currency));
  v.tax_amount := round(coalesce(v.tax_amount, 0), app.booked_digits(v.currency));
  if v.currency = v_base then v.exchange_rate := null; end if;
  if v.date is null or v.date not between '1900-01-01' and '2999-12-31' then
    raise exception 'Enter the date of the expense' using errcode = '23514';
  elsif not coalesce(v.amount > 0, false) then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif coalesce(v.description, '') = '' then
    raise exception 'Description is required' using errcode = '23514';
  elsif v.tax_amount > v.amount then
    raise exception 'Tax amount cannot exceed total amount' using errcode = '23514';
  -- Whoever decides opens it, so it leads to a file that was handed in here and nowhere else.
  elsif v.receipt_url is distinct from v_old.receipt_url and v.receipt_url
    !~ format('^receipts/%s/(%s|%s)/[^/]+$', p_company_id, v.submitted_by, auth.uid())
  then
    raise exception 'This file isn''t a receipt of this expense.' using errcode = '22023';
  end if;
  if p_submit and v_old.submitted_by is not distinct from auth.uid() then
    v.status := 'pending';
    v.rejected_reason := null;
    v.submitted_at := case when v_old.status = 'pending' then coalesce(v_old.submitted_at, now()) else now() end;
  end if;

  insert into public.ledgra_expenses select v.* on conflict (id) do update set
    date = excluded.date, amount = excluded.amount, tax_amount = excluded.tax_amount, currency = excluded.currency,
    exchange_rate = excluded.exchange_rate, description = excluded.description, category_account_id = excluded.category_account_id,
    payment_account_id = excluded.payment_account_id, contact_id = excluded.contact_id, notes = excluded.notes,
    is_billable = excluded.is_billable, project_id = excluded.project_id, status = excluded.status, submitted_at = excluded.submitted_at,
    rejected_reason = excluded.rejected_reason, receipt_url = excluded.receipt_url, receipt_hash = excluded.receipt_hash,
    payment_source = excluded.payment_source, policy_violations = excluded.policy_violations
  returning * into v;

  -- What was agreed to is this amount, of this kind.
  if (v.amount, v.currency, v.exchange_rate, v.payment_source) is distinct from
    (v_old.amount, v_old.currency, v_old.exchange_rate, v_old.payment_source) or v.status <> v_old.status
  then
    perform app.end_requests(v.id);
  end if;
  if v.status = 'pending' and v.submitted_at is not null then
    perform app.put_up(p_company_id, 'expense', v.id, app.expense_worth(v), v.submitted_by);
    -- Where a rule names someone, the request tells of itself.
    if (v_old.status <> 'pending' or v_old.submitted_at is null)
      and not exists (select from public.ledgra_approval_requests where document_id = v.id and status = 'pending')
    then
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id,
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create or replace function public.ledgra_customers_owe(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    select coalesce(jsonb_object_agg(contact_id, owed), '{}') from (
      select contact_id, sum(round(amount_due / coalesce(exchange_rate, 1), app.base_digits(p_company_id))) as owed
      from public.ledgra_invoices where company_id = p_company_id and amount_due > 0 and contact_id is not null group by 1) o);
end $$;

select app.offer('public.ledgra_customers_owe(uuid)', 'authenticated');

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

create or replace function public.ledgra_detach_from_entry(p_entry_id uuid, p_attachment_id text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_journal_entries;
  v_attachments jsonb;
  v_closed text;
begin
  select * into e from public.ledgra_journal_entries where id = p_entry_id;
  perform app.require_finance(e.company_id, 'accounting.edit');
  -- What proves a closed period stays with it.
  if e.is_posted then
    v_closed := app.closed_because(e.company_id, e.date, array(select account_id from public.ledgra_journal_lines where journal_entry_id = e.id));
    if v_closed is not null then raise exception '%', v_closed using errcode = 'PT409', detail = 'period_locked'; end if;
  end if;
  update public.ledgra_journal_entries set attachments = (
    select coalesce(jsonb_agg(a order by n), '[]') from jsonb_array_elements(attachments) with ordinality l (a, n)
    where a ->> 'id' is distinct from p_attachment_id)
  where id = p_entry_id returning attachments into v_attachments;
  return v_attachments;
end $$;

select app.offer('public.ledgra_detach_from_entry(uuid,text)', 'authenticated');

create or replace function public.ledgra_post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true)
returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_posted public.ledgra_journal_entries;
begin
  perform app.require_finance(p_company_id, case when p_post then 'accounting.post' else 'accounting.edit' end);
  perform app.lock_books(p_company_id);
  -- Where the connection broke before the answer came, the same entry is posted again.
  select * into v_posted from public.ledgra_journal_entries where id = (p_entry ->> 'id')::uuid and company_id = p_company_id and is_posted;
  if v_posted.id is not null then
    if (v_posted.date, v_posted.description) is distinct from ((p_entry ->> 'date')::date, coalesce(p_entry ->> 'description', ''))
      or (select sum(debit) from public.ledgra_journal_lines where journal_entry_id = v_posted.id)
        is distinct from (select sum(round(coalesce((line ->> 'debit')::numeric, 0), app.booked_digits(coalesce(v_posted.currency, c.base_currency))))
          from jsonb_array_elements(p_lines) line, public.ledgra_companies c where c.id = p_company_id)
    then
      raise exception '% is posted already. Reverse it to change it.', v_posted.entry_number using errcode = 'PT409';
    end if;
    return next v_posted;
    return;
  end if;
  if coalesce(p_entry ->> 'source_type', 'manual') <> 'manual' then
    raise exception 'An entry for another record is posted with that record.' using errcode = '22023';
  elsif jsonb_path_exists(p_lines, '$[*] ? (exists (@.base_debit) || exists (@.base_credit))') then
    raise exception 'What a line is worth in the company''s currency follows from the entry''s rate.' using errcode = '22023';
  end if;
  v_id := app.post_entry(p_company_id, '{"source_type": "manual"}' || p_entry - 'created_by', p_lines, p_post);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;

select app.offer('public.ledgra_post_entry(uuid,jsonb,jsonb,boolean)', 'authenticated');

create or replace function app.may_use_journal_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_journal_entries e join public.ledgra_companies c on c.id = e.company_id
      where e.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and not (p_write and e.attachments @> jsonb_build_array(jsonb_build_object('key', regexp_replace(path, '^[^/]+/[^/]+/', ''))))
        and c.id = any (app.my_finance_companies(case when p_write then 'accounting.edit' else 'accounting.view' end))))
$$;

create or replace function public.ledgra_allocate_next_number(p_company_id uuid, p_sequence_type text, p_fallback_prefix text default '')
returns table (value text) language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, coalesce((select area from app.document_kinds where kind = p_sequence_type), 'accounting') || '.edit');
  return query select app.next_number(p_company_id, p_sequence_type, coalesce(p_fallback_prefix, ''));
end $$;

select app.offer('public.ledgra_allocate_next_number(uuid,text,text)', 'authenticated');

create or replace function app.seal_report(p_id uuid, p_signature text, p_notes text, p_file jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reconciliation_reports;
  v_open record;
  v_closed text;
  v_signoff uuid;
begin
  perform app.lock_books(company_id) from public.ledgra_reconciliation_reports where id = p_id;
  select * into r from public.ledgra_reconciliation_reports where id = p_id for update;
  if r.id is null then raise exception 'Report not found' using errcode = 'PT404'; end if;
  if r.status <> 'draft' then
    raise exception 'Only draft reports can be signed off — reopen first' using errcode = 'PT409', detail = 'status';
  elsif coalesce(trim(p_signature), '') = '' then
    raise exception 'Signature name is required' using errcode = '23514';
  end if;
  v_closed := coalesce(app.closed_by_lock(r.company_id, r.period_end, '{}', true), (
    select 'Part of this period is reconciled and sealed already (period_locked).' from public.ledgra_reconciliation_reports
    where bank_account_id = r.bank_account_id and status = 'signed_off' and period_start <= r.period_end and period_end >= r.period_start limit 1));
  if v_closed is not null then raise exception '%', v_closed using errcode = 'PT409', detail = 'period_locked'; end if;

  select count(*) filter (where not is_reconciled and status <> 'excluded') as unseen,
    count(*) filter (where status not in ('posted', 'excluded')) as unposted
  into v_open from app.lines_to_reconcile(r.bank_account_id, r.period_start, r.period_end);
  r := app.sum_up_report(p_id);
  if v_open.unposted > 0 then
    raise exception '% transaction(s) in the period are not in the books yet. Post or exclude them first.', v_open.unposted
      using errcode = 'PT409', detail = 'unposted';
  elsif v_open.unseen > 0 then
    raise exception '% transaction(s) still unreconciled in the period', v_open.unseen using errcode = 'PT409', detail = 'unreconciled';
  elsif abs(r.difference) > 0.01 then
    raise exception 'Difference of % exceeds tolerance', to_char(r.difference, 'FM999999999999990.00') using errcode = 'PT409', detail = 'difference';
  end if;

  update public.ledgra_bank_transactions set reconciliation_report_id = p_id, is_reconciled = true,
    status = case status when 'posted' then 'reconciled' else status end
  where id in (select id from app.lines_to_reconcile(r.bank_account_id, r.period_start, r.period_end));
  insert into public.ledgra_reconciliation_signoffs (company_id, report_id, signature_name, account_email, notes, statement_file_s3_key,
    statement_file_name, statement_file_sha256, statement_file_size_bytes)
  select r.company_id, p_id, trim(p_signature), (select email from auth.users where id = auth.uid()), nullif(trim(p_notes), ''), f.* from jsonb_to_record(p_file) f (key text, name text, sha256 text, size bigint)
  returning id into v_signoff;
  update public.ledgra_reconciliation_reports
  set report_number = coalesce(report_number, app.next_number(company_id, 'reconciliation', 'REC')) where id = p_id;
  -- What was archived under an earlier seal is told of no more.
  update public.ledgra_reconciliation_reports set status = 'signed_off', sealed_at = now(), seal_hash = app.seal_of(p_id), archived_at = null,
    pdf_url = null, pdf_sha256 = null, pdf_size_bytes = null, excel_url = null, excel_sha256 = null, excel_size_bytes = null
  where id = p_id;
  perform app.log_finance(r.company_id, 'reconciliation', p_id::text, 'signed_off',
    jsonb_build_object('signature', trim(p_signature), 'from', r.period_start, 'to', r.period_end));
  return v_signoff;
end $$;

create or replace function app.drop_run_line(p_line_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_run public.ledgra_reimbursement_runs;
begin
  select r.* into v_run from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs r on r.id = l.run_id where l.id = p_line_id;
  delete from public.ledgra_reimbursement_run_lines where id = p_line_id;
  perform app.sum_up_run(v_run.id);
  if v_run.status = 'partially_failed' and not exists (
    select from public.ledgra_reimbursement_run_lines where run_id = v_run.id and reimbursed_at is null)
  then
    -- Nothing was paid at all where its last expense goes.
    perform app.set_run_status(v_run, case when v_run.journal_entry_id is null then 'cancelled' else 'processed' end);
    update public.ledgra_reimbursement_runs set processed_at = now() where id = v_run.id and status = 'processed';
  end if;
end $$;

create or replace function app.delivered_lines(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_agg(jsonb_build_object('item_id', l.item_id, 'description', coalesce(nullif(trim(l.description), ''), o.description, i.name, 'Item'),
    'quantity', l.quantity, 'unit_price', coalesce(o.unit_price, i.unit_price, 0), 'discount_percent', o.discount_pct,
    'discount_amount', round(o.discount_amount * l.quantity / o.quantity, d.digits), 'tax_rate_id', coalesce(o.tax_rate_id, i.tax_rate_id),
    'tax_amount', round(o.tax_amount * l.quantity / o.quantity, d.digits), 'account_id', o.account_id, 'project_id', o.project_id) order by l.position)
  from public.ledgra_delivery_note_lines l
  left join public.ledgra_sales_order_lines o on o.id = l.sales_order_line_id
  left join lateral (select app.booked_digits(currency) as digits from public.ledgra_sales_orders where id = o.order_id) d on true
  left join public.ledgra_items i on i.id = l.item_id
  where l.delivery_note_id = p_id and l.quantity > 0
$$;

create or replace function app.booked_tax(p_company_id uuid, p_from date, p_to date)
returns table (account_id uuid, is_output boolean, amount numeric)
language sql stable security definer set search_path = '' as $$
  with tax as materialized (
    select a.id, bool_or(a.is_output) as is_output from (
      select output_account_id as id, true as is_output from public.ledgra_tax_rates where company_id = p_company_id
      union all select input_account_id, false from public.ledgra_tax_rates where company_id = p_company_id
      union all select app.posting_account(p_company_id, 'output_tax'), true
      union all select app.default_account(p_company_id, 'input_tax'), false
    ) a where a.id is not null group by a.id
  ), kinds as materialized (
    select a.id,
      a.id = any (array[app.default_account(p_company_id, 'opening_balance_equity')]) as is_opening,
      a.id not in (select id from tax)
        and coalesce(a.sub_type, '') not in ('cash', 'bank', 'credit_card', 'accounts_payable', 'accounts_receivable', 'other_expense')
        and a.id is distinct from app.default_account(p_company_id, 'clearing')
        and a.id is distinct from app.default_account(p_company_id, 'bank_fees') as is_taxed
    from public.ledgra_accounts a where a.company_id = p_company_id
  ), entries as materialized (
    select e.id from public.ledgra_journal_entries e
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join kinds k on k.id = l.account_id
    left join tax t on t.id = l.account_id
    cross join lateral (select case when e.source_type = 'reversal' then -1 else 1 end * (l.base_debit - l.base_credit) as moved) m
    where e.company_id = p_company_id and e.is_posted
      and (e.date between p_from and p_to or e.id in (select app.late_tax_entries(p_company_id, p_from, p_to)))
    -- Tax on imports stands alone: customs are paid it, or it is owed and deductible at once. What settles a return
    -- takes both kinds of tax down.
    group by e.id having not coalesce(bool_or(k.is_opening), false) and (bool_or(k.is_taxed)
      or sum(m.moved) filter (where not t.is_output) > 0 and coalesce(sum(m.moved) filter (where t.is_output), 0) <= 0)
  )
  select t.id, t.is_output, sum(case when t.is_output then 1 else -1 end * (l.base_credit - l.base_debit))
  from entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id join tax t on t.id = l.account_id
  group by t.id, t.is_output
$$;
set check_function_bodies = on;
-- End of the functions.

-- What contacts owe was summed up in cents, also where the books have thousandths or none.
update public.ledgra_contacts k set outstanding_balance = coalesce((
  select sum(sign * round(due / coalesce(rate, 1), app.booked_digits(c.base_currency))) from (
    select 1 as sign, amount_due as due, exchange_rate as rate from public.ledgra_invoices where contact_id = k.id and status <> 'draft'
    union all select -1, amount_due, exchange_rate from public.ledgra_bills where contact_id = k.id and status <> 'draft') d), 0)
from public.ledgra_companies c where c.id = k.company_id and app.booked_digits(c.base_currency) <> 2;
