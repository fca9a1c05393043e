-- What kept books from being wrong only as long as nobody tried.

-- ---------------------------------------------------------------- amounts and days

-- Among numbers are "NaN" and "Infinity". Both sides of an entry can be one of them, it balances, and every
-- sum it is part of is lost. Beyond fifteen digits a page no longer shows the cents.
create function app.keep_amounts_finite(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and attgenerated = '' and atttypid = 'numeric'::regtype);
begin
  if v_columns is null then return; end if;
  -- Books that hold such a number already are still opened.
  execute format('alter table %1$s add constraint finite_amounts
    check (greatest(%2$s) < 1e15 and least(%2$s) > -1e15) not valid', p_table, v_columns);
end $$;
-- The sums of many amounts may be larger.
select app.keep_amounts_finite(oid::regclass) from pg_class
where relnamespace = 'public'::regnamespace and relkind = 'r' and relname like 'ledgra\_%' and relname <> 'ledgra_monthly_sums';

-- Every later table of a finance company, too.
alter function app.protect_finance(regclass, text, text) rename to protect_finance_rows;
create function app.protect_finance(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.protect_finance_rows(p_table, p_read, p_write);
  perform app.keep_amounts_finite(p_table);
end $$;

-- A year typed as "26" is the year 26, and no report would show it.
alter table public.ledgra_journal_entries add constraint day_of_our_time
  check (date between '1900-01-01' and '2999-12-31') not valid;

-- ---------------------------------------------------------------- entries written by hand

-- What people write is "manual", whatever they call it: an entry in the name of an invoice would stand in the
-- place of the invoice's own, and escape the limit above which entries are approved. What its lines are worth
-- in the company's currency follows from its rate.
create or replace function public.ledgra_post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true)
returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  perform app.require_finance(p_company_id, case when p_post then 'accounting.post' else 'accounting.edit' end);
  if coalesce(p_entry ->> 'source_type', 'manual') <> 'manual' then
    raise exception 'An entry for another record is posted with that record.' using errcode = '22023';
  elsif jsonb_path_exists(p_lines, '$[*] ? (exists (@.base_debit) || exists (@.base_credit))') then
    raise exception 'What a line is worth in the company''s currency follows from the entry''s rate.' using errcode = '22023';
  end if;
  v_id := app.post_entry(p_company_id, '{"source_type": "manual"}' || p_entry - 'created_by', p_lines, p_post);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;

-- The same for entries from the files of another program: their source is the import.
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
    || jsonb_build_object('source_type', v_type, 'source_id', p_company_id, 'source_step', v_step), p_entry -> 'lines');
  return null;
end $$;

-- The document whose entry this is and that still counts on it, by its name.
create function app.standing_document(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'invoice ' || invoice_number from public.ledgra_invoices where journal_entry_id = p_entry_id
  union all select 'bill ' || bill_number from public.ledgra_bills where journal_entry_id = p_entry_id
  union all select 'credit note ' || credit_number from public.ledgra_credit_notes where journal_entry_id = p_entry_id
  union all select 'retainer ' || retainer_number from public.ledgra_retainers where journal_entry_id = p_entry_id
  union all select 'vendor credit ' || credit_number from public.ledgra_vendor_credits where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_bill_payments where journal_entry_id = p_entry_id
  union all select 'the use of a credit' from public.ledgra_credit_uses where journal_entry_id = p_entry_id
  union all select 'a movement of stock' from public.ledgra_stock_movements where journal_entry_id = p_entry_id
  limit 1
$$;

-- Taken back by itself, the entry of a document leaves the document open in its list and gone from the ledger,
-- and it could never be voided.
create or replace function public.ledgra_reverse_entry(
  p_entry_id uuid, p_date date default null, p_reason text default null, p_overrides_lock boolean default false
) returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_journal_entries;
  v_document text;
  v_id uuid;
begin
  select * into v from public.ledgra_journal_entries where id = p_entry_id;
  perform app.require_finance(v.company_id, 'accounting.post');
  perform app.lock_books(v.company_id);
  v_document := app.standing_document(p_entry_id);
  if v_document is not null and (select reversal_id is null from public.ledgra_journal_entries where id = p_entry_id) then
    raise exception 'This entry belongs to %. Take that back, and the entry goes with it.', v_document using errcode = 'PT409';
  end if;
  v_id := app.reverse_entry(p_entry_id, p_date, p_reason, p_overrides_lock);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;

-- ---------------------------------------------------------------- what is paid

-- Nothing is paid by saying so: an invoice or a bill is as far as its payments are.
create function app.keep_paid_status() returns trigger language plpgsql set search_path = '' as $$
begin
  if (case
    when new.status = 'paid' then new.total - new.amount_paid > 0.01
    when new.status = 'partial' then new.amount_paid <= 0.005
    when new.status in ('sent', 'viewed', 'awaiting_payment') then new.amount_paid > 0.005
  end) then
    raise exception 'What is paid follows from the payments. Record one, or take one back.' using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;
create trigger keep_paid_status before update of status on public.ledgra_invoices for each row
  when (new.status <> old.status) execute function app.keep_paid_status();
create trigger keep_paid_status before update of status on public.ledgra_bills for each row
  when (new.status <> old.status) execute function app.keep_paid_status();

-- An invoice "paid" into the account of what customers owe is paid in its list and owed in the ledger.
alter function app.money_account(uuid, jsonb) rename to named_account;
create function app.money_account(p_company_id uuid, p_where jsonb) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id constant uuid := app.named_account(p_company_id, p_where);
begin
  if v_id in (app.posting_account(p_company_id, 'receivables'), app.posting_account(p_company_id, 'payables')) then
    raise exception 'Choose the account that the money went to or came from, not one of open invoices or bills.' using errcode = '23514';
  end if;
  return v_id;
end $$;

-- ---------------------------------------------------------------- what documents say

-- Credits and payments are booked in cents, so they are kept in cents: a tenth more would stay open for ever.
create function app.round_to_booked() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_table_name = 'ledgra_payment_run_lines' then
    new.amount := round(new.amount, (select app.booked_digits(currency) from public.ledgra_payment_runs where id = new.run_id));
  elsif tg_table_name = 'ledgra_landed_costs' then
    new.amount := round(new.amount, (select app.booked_digits(base_currency) from public.ledgra_companies where id = new.company_id));
  elsif tg_table_name = 'ledgra_credit_notes' then
    new.total := round(new.total, app.booked_digits(new.currency));
    new.subtotal := round(new.subtotal, app.booked_digits(new.currency));
  else
    new.amount := round(new.amount, app.booked_digits(new.currency));
  end if;
  return new;
end $$;
do $$
declare v_table text;
begin
  foreach v_table in array '{ledgra_payment_run_lines,ledgra_credit_notes,ledgra_retainers,ledgra_vendor_credits,ledgra_landed_costs}'::text[] loop
    execute format('create trigger round_to_booked before insert or update on public.%I
      for each row execute function app.round_to_booked()', v_table);
  end loop;
end $$;

-- What was received, shipped and billed of a line is written by the steps that do it. A form may send it back
-- with the rest of the line, and changes nothing by that.
alter function public.ledgra_save_document(uuid, text, jsonb, jsonb, text, jsonb) rename to save_document_by_hand;
alter function public.save_document_by_hand(uuid, text, jsonb, jsonb, text, jsonb) set schema app;
revoke all on function app.save_document_by_hand(uuid, text, jsonb, jsonb, text, jsonb) from public, anon, authenticated, service_role;
create function public.ledgra_save_document(
  p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null, p_status text default null, p_details jsonb default '{}'
) returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  -- As many rows as any other request writes: everyone else waits for it.
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A document has at most 5,000 lines.' using errcode = '22023';
  end if;
  return app.save_document_by_hand(p_company_id, p_kind, p_document, case when p_lines is not null then (
    select coalesce(jsonb_agg(line - '{received_cost,quantity_received,shipped_quantity}'::text[] order by n), '[]')
    from jsonb_array_elements(p_lines) with ordinality l (line, n)) end, p_status, p_details);
end $$;
select app.offer('public.ledgra_save_document(uuid, text, jsonb, jsonb, text, jsonb)', 'authenticated');

alter table public.ledgra_currency_revaluations add constraint rates_above_zero
  check (not jsonb_path_exists(fx_rates, '$.* ? (@ <= 0)')) not valid;

-- ---------------------------------------------------------------- accounts of open documents

-- Where an open document stands in the ledger: on the account that its own entry used. The company may have
-- chosen another default since, and what is paid must leave the account that it is owed on.
create function app.control_account(p_kind text, d jsonb) returns uuid language sql stable security definer set search_path = '' as $$
  select account_id from public.ledgra_journal_lines
  where journal_entry_id = (d ->> 'journal_entry_id')::uuid
    and case when p_kind in ('invoice', 'vendor_credit') then debit else credit end = coalesce(d ->> 'total', d ->> 'amount')::numeric
  -- The cost of a bill may come back as a credit of the same amount, but before what is owed.
  order by case when p_kind in ('invoice', 'vendor_credit') then position else -position end limit 1
$$;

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
  elsif p_amount > v_due + 0.01 then
    raise exception 'Payment (%) exceeds balance due (%)', to_char(p_amount, 'FM999999999999990.00'), to_char(v_due, 'FM999999999999990.00')
      using errcode = '23514';
  end if;
  return app.part(v_step, case p_kind when 'invoice' then 'receivable' else 'payable' end, v_settled, jsonb_build_object(
      'contact_id', d -> 'contact_id', 'account_id', app.control_account(p_kind, d),
      'base', app.booked_part((d ->> 'company_id')::uuid, (d ->> 'exchange_rate')::numeric, (d ->> 'amount_paid')::numeric, v_settled)))
    || app.part(v_step, 'rounding', p_amount - v_settled);
end $$;

create or replace function app.use_credit(p_kind text, p_id uuid, p_use jsonb) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  c jsonb := app.take_document(p_kind, p_id);
  v_company constant uuid := c ->> 'company_id';
  v_target constant text := case p_kind when 'vendor_credit' then 'bill' else 'invoice' end;
  v_is_refund constant boolean := p_use ->> 'bank_account_id' is not null;
  v_step constant text := case when v_is_refund then 'customer_credit_refunded' when p_kind = 'vendor_credit' then 'vendor_credit_applied'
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
  elsif v_amount - v_left > 0.01 then
    raise exception 'Amount exceeds available credit ($%)', to_char(v_left, 'FM999999999999990.00') using errcode = '23514';
  elsif v_is_refund and p_kind = 'vendor_credit' then
    raise exception 'A vendor credit is used on bills.' using errcode = '22023';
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
    elsif v_amount - (d ->> 'amount_due')::numeric > 0.01 then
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

-- All accounts on which invoices or bills stand: today's default, and those of before.
create function app.control_accounts(p_company_id uuid, p_kind text) returns setof uuid language sql stable security definer set search_path = '' as $$
  select app.posting_account(p_company_id, case p_kind when 'invoice' then 'receivables' else 'payables' end)
  union
  select l.account_id from public.ledgra_invoices d join public.ledgra_journal_lines l on l.journal_entry_id = d.journal_entry_id and l.debit = d.total
  where p_kind = 'invoice' and d.company_id = p_company_id and d.total > 0
  union
  select app.control_account('bill', to_jsonb(d)) from public.ledgra_bills d
  where p_kind = 'bill' and d.company_id = p_company_id and d.journal_entry_id is not null and d.total > 0
$$;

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

-- ---------------------------------------------------------------- entries that wait for an approval

-- The largest entry that the caller may post by their own hand; null is any.
create function app.posting_limit(p_company_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select coalesce((policy ->> 'approval_required_over')::numeric, 5000)
  from (select settings -> 'accounting_policy' as policy from public.ledgra_companies where id = p_company_id) c
  where (policy ->> 'approval_enabled')::boolean and auth.uid() is not null
    and not p_company_id = any (app.my_finance_companies('accounting.approve'))
$$;

-- A schedule posts what its writer wrote, and so does a file.
create function app.approve_posting() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_limit constant numeric := app.posting_limit(new.company_id);
  v_amount numeric;
begin
  if v_limit is null then return new; end if;
  if tg_table_name = 'ledgra_journal_entries' then
    select sum(base_debit) into v_amount from public.ledgra_journal_lines where journal_entry_id = new.id;
  else
    select sum(coalesce(nullif(line ->> 'debit', '')::numeric, 0)) into v_amount from jsonb_array_elements(new.lines) line;
  end if;
  if v_amount > v_limit then
    raise exception 'Entries over % are posted by someone who may approve them.', to_char(v_limit, 'FM999,999,999,990.00') using errcode = '42501';
  end if;
  return new;
end $$;
create trigger approve_posting before update on public.ledgra_journal_entries for each row
  when (new.is_posted and not old.is_posted and new.source_type = 'migration') execute function app.approve_posting();
create trigger approve_new before insert on public.ledgra_recurring_journals for each row
  when (new.auto_post) execute function app.approve_posting();
create trigger approve_changed before update on public.ledgra_recurring_journals for each row
  when (new.auto_post and (new.lines <> old.lines or not old.auto_post)) execute function app.approve_posting();

-- ---------------------------------------------------------------- the end of a company

-- Postings under way end first: those that have their documents and wait for the company would block its end.
alter function public.ledgra_delete_company(uuid, text) rename to delete_finance_company;
alter function public.delete_finance_company(uuid, text) set schema app;
revoke all on function app.delete_finance_company(uuid, text) from public, anon, authenticated, service_role;
create function public.ledgra_delete_company(p_company_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  perform app.lock_books(p_company_id);
  perform app.delete_finance_company(p_company_id, p_name);
end $$;
select app.offer('public.ledgra_delete_company(uuid, text)', 'authenticated');

-- ---------------------------------------------------------------- files

-- Whoever may only look changes no file of a company, and the documents of an entry are for those who see
-- or change entries: they are what a posted amount is proved by.
create function app.may_use_entry_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts) p
    where parts[2] = 'fiscora' and not case
      when parts[3] = 'journals' then exists (
        select from public.ledgra_journal_entries e join public.ledgra_companies c on c.id = e.company_id
        where e.id::text = parts[4] and c.workspace_id::text = parts[1]
          and c.id = any (app.my_finance_companies(case when p_write then 'accounting.edit' else 'accounting.view' end)))
      when p_write then exists (
        select from public.ledgra_companies c
        where c.workspace_id::text = parts[1] and public.ledgra_user_role(c.id) <> 'ledgra_viewer'
          and (c.id::text = any (parts) or not exists (
            select from public.ledgra_companies named where named.workspace_id = c.workspace_id and named.id::text = any (parts))))
      else true end)
$$;
create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_equity_files(p_paths, p_write) and app.may_use_finance_files(p_paths) and app.may_use_entry_files(p_paths, p_write)
$$;

-- ---------------------------------------------------------------- stock

-- Two lines of a receipt may be for the same line of an order, and two delivery notes made before either is
-- shipped. Each alone is within what was ordered.
create function app.move_as_ordered() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception '%: % % exceeds the % ordered.', coalesce(new.description, 'Line'), tg_argv[0],
    trim_scale((to_jsonb(new) ->> tg_argv[1])::numeric), trim_scale(new.quantity) using errcode = '23514';
end $$;
create trigger receive_as_ordered before update of quantity_received on public.ledgra_purchase_order_lines for each row
  when (new.quantity_received > new.quantity and new.quantity_received > old.quantity_received)
  execute function app.move_as_ordered('receiving', 'quantity_received');
create trigger ship_as_ordered before update of shipped_quantity on public.ledgra_sales_order_lines for each row
  when (new.shipped_quantity > new.quantity and new.shipped_quantity > old.shipped_quantity)
  execute function app.move_as_ordered('shipping', 'shipped_quantity');

-- What is in stock leaves the account that it came to.
create function app.keep_inventory_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_default constant uuid := app.posting_account(new.company_id, 'inventory');
begin
  if coalesce(new.inventory_account_id, v_default) is distinct from coalesce(old.inventory_account_id, v_default)
    and exists (select from public.ledgra_stock_locations where item_id = new.id and value <> 0)
  then
    raise exception '"%" is in stock, so its inventory account stays.', new.name using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger keep_inventory_account before update of inventory_account_id on public.ledgra_items for each row
  when (new.inventory_account_id is distinct from old.inventory_account_id) execute function app.keep_inventory_account();

alter function public.ledgra_merge_settings(uuid, jsonb) rename to merge_finance_settings;
alter function public.merge_finance_settings(uuid, jsonb) set schema app;
revoke all on function app.merge_finance_settings(uuid, jsonb) from public, anon, authenticated, service_role;
create function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_company public.ledgra_companies := app.merge_finance_settings(p_company_id, p_patch);
begin
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  return v_company;
end $$;
select app.offer('public.ledgra_merge_settings(uuid, jsonb)', 'authenticated');
