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
  foreach v_table in array '{ledgra_payment_run_lines,ledgra_credit_notes,ledgra_retainers,ledgra_vendor_credits}'::text[] loop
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
) returns jsonb language sql security definer set search_path = '' as $$
  select app.save_document_by_hand(p_company_id, p_kind, p_document, case when p_lines is not null then (
    select coalesce(jsonb_agg(line - '{received_cost,quantity_received,shipped_quantity}'::text[] order by n), '[]')
    from jsonb_array_elements(p_lines) with ordinality l (line, n)) end, p_status, p_details)
$$;
select app.offer('public.ledgra_save_document(uuid, text, jsonb, jsonb, text, jsonb)', 'authenticated');

alter table public.ledgra_currency_revaluations add constraint rates_above_zero
  check (not jsonb_path_exists(fx_rates, '$.* ? (@ <= 0)')) not valid;
