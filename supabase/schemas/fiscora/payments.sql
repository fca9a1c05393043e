-- Records a payment of an invoice or bill. One that comes with an id of its own is never recorded twice.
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

-- What is paid too much passes through an account of its own, so that the bank's side stays one amount.
create or replace function app.clearing_for_rest(p_company_id uuid) returns uuid language plpgsql stable security definer set search_path = '' as $$
declare v_clearing constant uuid := app.posting_account(p_company_id, 'clearing');
begin
  if v_clearing is null or exists (select from public.ledgra_bank_accounts where company_id = p_company_id and account_id = v_clearing) then
    raise exception 'Choose a clearing account of its own under Settings first: what is paid too much passes through it.' using errcode = '23514';
  end if;
  return v_clearing;
end $$;

-- Keeps what was paid too much as the contact's credit. p_from names the bank line or the payment that it came with.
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
  elsif v_known ->> (p_kind || '_id') <> p_id::text
    or (v_known ->> 'amount')::numeric <> (p_payment ->> 'amount')::numeric and not coalesce((p_payment ->> 'keeps_rest')::boolean, false) then
    raise exception 'This payment is recorded already. Look at the payments, then record another one.' using errcode = 'PT409';
  end if;
  return app.document_row(p_kind, p_id);
end $$;
select app.offer('public.ledgra_record_payment(text,uuid,jsonb)', 'authenticated');

-- What settled a document, or took from a credit, until a later day than its own is remembered: in between it was neither owed
-- nor left to use. p_day is when it was taken back.
create or replace function app.remember_settled(p_day date, p_what text, p_settled jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.ledgra_settled_before (company_id, invoice_id, bill_id, credit_note_id, retainer_id, what, amount, date, taken_back_on)
  select s.company_id, s.invoice_id, s.bill_id, s.credit_note_id, s.retainer_id, p_what, s.amount, s.date, p_day
  from (select company_id, invoice_id, bill_id, credit_note_id, retainer_id, amount, coalesce(payment_date, date) as date from jsonb_to_record(p_settled)
    x (company_id uuid, invoice_id uuid, bill_id uuid, credit_note_id uuid, retainer_id uuid, amount numeric, payment_date date, date date)) s
  where s.date < p_day and num_nonnulls(s.invoice_id, s.bill_id, s.credit_note_id, s.retainer_id) > 0
$$;

-- Takes back an entry that paid any number of documents. They owe again what they did, each at its own rate:
-- cents between that and what was booked for all of them are rounding.
create or replace function app.take_payments_back(p_entry_id uuid, p_reason text, p_date date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_paid constant jsonb[] := array(
    select app.take_document(kind, id) || jsonb_build_object('kind', kind) from (
      select 'invoice' as kind, invoice_id as id from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
      union select 'bill', bill_id from public.ledgra_bill_payments where journal_entry_id = p_entry_id) paid order by id);
  v_day date;
  v record;
begin
  v_day := app.take_entry_back(p_entry_id, p_reason, p_date);
  perform app.remember_settled(v_day, 'payment', to_jsonb(p)) from public.ledgra_invoice_payments p where journal_entry_id = p_entry_id;
  perform app.remember_settled(v_day, 'payment', to_jsonb(p)) from public.ledgra_bill_payments p where journal_entry_id = p_entry_id;
  delete from public.ledgra_invoice_payments where journal_entry_id = p_entry_id;
  delete from public.ledgra_bill_payments where journal_entry_id = p_entry_id;
  perform app.settle(d ->> 'kind', (d ->> 'id')::uuid) from unnest(v_paid) d;
  for v in
    select min(d::text)::jsonb as document, account_id, count(*) as count, (
      select coalesce(sum(base_credit - base_debit), 0) from public.ledgra_journal_lines l
      where l.journal_entry_id = p_entry_id and l.account_id = owed.account_id and l.contact_id::text is not distinct from owed.contact_id
    ) - sum(amount) as rest
    from (
      select d, d ->> 'contact_id' as contact_id, app.control_account(d ->> 'kind', d) as account_id,
        case d ->> 'kind' when 'invoice' then 1 else -1 end * app.booked_part((d ->> 'company_id')::uuid,
          coalesce((d ->> 'exchange_rate')::numeric, 1), now.paid, (d ->> 'amount_paid')::numeric - now.paid) as amount
      from unnest(v_paid) d
      cross join lateral (select (app.document_row(d ->> 'kind', (d ->> 'id')::uuid) ->> 'amount_paid')::numeric as paid) now
    ) owed group by account_id, contact_id
  loop
    -- Whatever else the entry moved there isn't theirs.
    if v.rest <> 0 and abs(v.rest) <= v.count * 0.01 then
      perform app.book_rounding(v.document, v.account_id, p_entry_id, v.rest);
    end if;
  end loop;
end $$;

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

-- Nothing is paid by saying so: an invoice or a bill is as far as its payments are.
create or replace function app.keep_paid_status() returns trigger
language plpgsql set search_path = '' as $$
begin
  if (case
    when new.status = 'paid' then new.total - new.amount_paid > app.smallest_amount(new.currency)
    when new.status = 'partial' then new.amount_paid <= app.smallest_amount(new.currency) / 2
    when new.status in ('sent', 'viewed', 'awaiting_payment') then new.amount_paid > app.smallest_amount(new.currency) / 2
  end) then
    raise exception 'What is paid follows from the payments. Record one, or take one back.' using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;

-- What is paid of an invoice or a bill follows from its payments and the credits used on it.
create or replace function app.settle(p_kind text, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_paid numeric;
  v_day date;
begin
  if p_kind = 'invoice' then
    select max(date) into v_day from (select payment_date as date from public.ledgra_invoice_payments where invoice_id = p_id
      union all select date from public.ledgra_credit_uses where invoice_id = p_id) settled;
    select coalesce((select sum(amount) from public.ledgra_invoice_payments where invoice_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where invoice_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_invoices where id = p_id), 0) into v_paid;
    update public.ledgra_invoices set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= app.smallest_amount(currency) / 2 then 'paid' when v_paid > app.smallest_amount(currency) / 2 then 'partial' when status = 'viewed' then status else 'sent' end,
      -- Whoever sold it earns their share in the month of the payment, whenever that is written up.
      paid_at = case when total - v_paid <= app.smallest_amount(currency) / 2 then coalesce(v_day::timestamp at time zone 'utc', paid_at, now()) end
    where id = p_id;
  else
    select coalesce((select sum(amount) from public.ledgra_bill_payments where bill_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where bill_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_bills where id = p_id), 0) into v_paid;
    update public.ledgra_bills set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= app.smallest_amount(currency) / 2 then 'paid' when v_paid > app.smallest_amount(currency) / 2 then 'partial' else 'awaiting_payment' end
    where id = p_id;
  end if;
end $$;

-- What customers paid, by currency and method.
create or replace function public.ledgra_payment_stats(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    select coalesce(jsonb_agg(s), '[]') from (
      select i.currency, coalesce(lower(p.payment_method), 'other') as method, count(*) as count, sum(p.amount) as total,
        coalesce(sum(p.amount) filter (where p.payment_date >= current_date - 30), 0) as last30
      from public.ledgra_invoice_payments p join public.ledgra_invoices i on i.id = p.invoice_id
      where p.company_id = p_company_id group by 1, 2) s);
end $$;
select app.offer('public.ledgra_payment_stats(uuid)', 'authenticated');
