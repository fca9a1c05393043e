-- ---------------------------------------------------------------- what a line of the bank pays

-- What was kept for a contact because a line was more than they owed: it goes when the line is taken back.
alter table public.ledgra_retainers add column bank_line_id uuid;
alter table public.ledgra_vendor_credits add column bank_line_id uuid;
select app.link_finance('public.ledgra_retainers', '{"bank_line_id": "ledgra_bank_transactions"}'),
  app.link_finance('public.ledgra_vendor_credits', '{"bank_line_id": "ledgra_bank_transactions"}');

-- Whether a text names a document: "INV-10" isn't named by "INV-1001".
create function app.names_document(p_text text, p_number text) returns boolean
language sql immutable set search_path = '' as $$
  select length(p_number) > 2 and p_text ~* ('(^|[^[:alnum:]])' || regexp_replace(p_number, '([^[:alnum:]])', '\\\1', 'g') || '($|[^[:alnum:]])')
$$;

-- The open invoices or bills that a bank's line can pay, in the order in which it does: those that it names, then
-- one of just its amount, then the oldest.
create function app.open_documents(v public.ledgra_bank_transactions, p_currency text, p_kind text, p_contact_id uuid)
returns table (id uuid, number text, contact_id uuid, amount_due numeric, is_named boolean, place bigint)
language sql stable security definer set search_path = '' as $$
  select d.id, d.number, d.contact_id, d.amount_due, d.is_named,
    row_number() over (order by d.is_named desc, d.amount_due = v.amount desc, d.issue_date, d.created_at, d.id)
  from (
    select i.id, invoice_number as number, i.contact_id, i.amount_due, i.issue_date, i.created_at,
      app.names_document(concat_ws(' ', v.description, v.reference), invoice_number) as is_named
    from public.ledgra_invoices i where p_kind = 'invoice' and i.company_id = v.company_id and i.currency = p_currency
      and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and (p_contact_id is null or i.contact_id = p_contact_id)
    union all
    select b.id, bill_number, b.contact_id, b.amount_due, b.issue_date, b.created_at,
      app.names_document(concat_ws(' ', v.description, v.reference), bill_number)
    from public.ledgra_bills b where p_kind = 'bill' and b.company_id = v.company_id and b.currency = p_currency
      and b.amount_due > 0 and b.status in ('awaiting_payment', 'partial') and (p_contact_id is null or b.contact_id = p_contact_id)) d
$$;

-- What a contact pays of open invoices, or is paid of open bills, all with one entry. What is more than that is
-- kept as their credit where the caller asked for it, and refused otherwise.
create or replace function app.settle_with_bank_line(v public.ledgra_bank_transactions, b public.ledgra_bank_accounts, p_kind text, p_contact_id uuid, p_entry jsonb)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_name text;
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
  v_credit constant text := case p_kind when 'invoice' then 'retainer' else 'vendor_credit' end;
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
    v_clearing := app.posting_account(v.company_id, 'clearing');
    if v_clearing is null or exists (select from public.ledgra_bank_accounts where company_id = v.company_id and account_id = v_clearing) then
      raise exception 'Choose a clearing account of its own under Settings first: what is paid too much passes through it.' using errcode = '23514';
    end if;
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
    v_id := app.save_document(v.company_id, v_credit, jsonb_strip_nulls(jsonb_build_object('contact_id', p_contact_id, 'issue_date', v.date,
      'currency', b.currency, 'exchange_rate', p_entry -> 'exchange_rate', 'amount', v_rest,
      case p_kind when 'invoice' then 'description' else 'reason' end, 'Paid more than was owed')));
    perform app.move_document(v_credit, v_id, 'open', jsonb_build_object('account_id', v_clearing));
    perform app.write_row('ledgra_' || v_credit || 's', jsonb_build_object('id', v_id, 'bank_line_id', v.id));
  end if;
  return v_entry;
end $$;

-- As ledgra_post_bank_txn; what the contact paid, or was paid, beyond all that is open stays as their credit.
create function public.ledgra_post_bank_txn_with_credit(
  p_txn_id uuid, p_lines jsonb, p_description text default null, p_reference text default null, p_notes text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare v_entry uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  perform set_config('app.keeps_credit', 'on', true);
  v_entry := app.post_bank_line(p_txn_id, p_lines, p_description, p_reference, p_notes);
  perform set_config('app.keeps_credit', '', true);
  return v_entry;
end $$;
select app.offer('public.ledgra_post_bank_txn_with_credit(uuid, jsonb, text, text, text)', 'authenticated');

-- A line is taken back with the credit that it left.
alter function public.ledgra_unpost_bank_txn(uuid, text) rename to unpost_bank_line;
alter function public.unpost_bank_line(uuid, text) set schema app;
revoke all on function app.unpost_bank_line(uuid, text) from public, anon, authenticated, service_role;
create function public.ledgra_unpost_bank_txn(p_txn_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  c record;
  v public.ledgra_bank_transactions;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  v := app.take_bank_line(p_txn_id);
  for c in
    select 'retainer' as kind, id from public.ledgra_retainers where bank_line_id = v.id and status <> 'void'
    union all select 'vendor_credit', id from public.ledgra_vendor_credits where bank_line_id = v.id and status <> 'void'
  loop
    perform app.move_document(c.kind, c.id, 'void', jsonb_strip_nulls(jsonb_build_object('reason', p_reason,
      'date', case when app.closed_because(v.company_id, v.date) is null then v.date end)));
  end loop;
  perform app.unpost_bank_line(p_txn_id, p_reason);
end $$;
select app.offer('public.ledgra_unpost_bank_txn(uuid, text)', 'authenticated');

-- What a line seems to be. Whose invoices or bills it pays: those that it names, or whose contact it names, or the only
-- one of just its amount, and none where two contacts are as likely. Or a transfer, where another bank of the company
-- tells of the same money on its way.
create function public.ledgra_recognise_bank_line(p_txn_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  v_kind text;
  v_currency text;
  v_best jsonb;
begin
  select * into v from public.ledgra_bank_transactions where id = p_txn_id;
  perform app.require_finance(v.company_id, 'banking.view');
  v_kind := case v.txn_type when 'credit' then 'invoice' else 'bill' end;
  if not v.company_id = any (app.my_finance_companies(case v_kind when 'invoice' then 'sales.view' else 'purchases.view' end)) then return null; end if;
  select currency into v_currency from public.ledgra_bank_accounts where id = v.bank_account_id;
  with found as (
    select o.contact_id, c.name, max(case when o.is_named then 3 when strpos(lower(v.description), lower(c.name)) > 0 then 2
        when o.amount_due = v.amount then 1 else 0 end) as likely,
      sum(o.amount_due) as amount_due, jsonb_agg(o.number order by o.place) as numbers,
      jsonb_agg(o.amount_due order by o.place) as amounts
    from app.open_documents(v, v_currency, v_kind, null) o join public.ledgra_contacts c on c.id = o.contact_id
    group by o.contact_id, c.name
  ), ranked as (
    select *, count(*) over (partition by likely) as alike from found where likely > 0 order by likely desc limit 1
  )
  select jsonb_build_object('kind', v_kind, 'likely', likely, 'account_id', app.posting_account(v.company_id, case v_kind when 'invoice' then 'receivables' else 'payables' end),
    'contact_id', contact_id, 'name', name, 'amount_due', amount_due, 'numbers', numbers, 'amounts', amounts)
  into v_best from ranked where alike = 1;
  if coalesce((v_best ->> 'likely')::int, 0) < 2 then
    v_best := coalesce((
      select (array_agg(jsonb_build_object('kind', 'transfer', 'account_id', b.account_id, 'name', b.account_name)))[1]
      from public.ledgra_bank_transactions t join public.ledgra_bank_accounts b on b.id = t.bank_account_id
      where t.company_id = v.company_id and b.id <> v.bank_account_id and b.currency = v_currency and t.txn_type <> v.txn_type
        and t.amount = v.amount and t.date between v.date - 5 and v.date + 5 and not t.from_books
        and t.status in ('uncategorized', 'ai_suggested')
      having count(*) = 1), v_best);
  end if;
  return v_best;
end $$;
select app.offer('public.ledgra_recognise_bank_line(uuid)', 'authenticated');

-- ---------------------------------------------------------------- transfers that both banks told of

-- The other bank may have told of its side already: that line takes the entry too, where no other one could be meant.
alter function app.transfer(uuid, jsonb) rename to transfer_with_lines;
create function app.transfer(p_company_id uuid, p_transfer jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb := p_transfer;
  v_side record;
  v_ids uuid[];
begin
  perform app.lock_books(p_company_id);
  for v_side in select * from (values ('from_line_id', 'from_bank_account_id', 'debit'), ('to_line_id', 'to_bank_account_id', 'credit')) s (line, bank, txn_type)
    where coalesce(v ->> s.line, '') = ''
  loop
    select array_agg(t.id) into v_ids from public.ledgra_bank_transactions t
    where t.company_id = p_company_id and t.bank_account_id = (v ->> v_side.bank)::uuid and t.txn_type = v_side.txn_type
      and t.amount = (v ->> 'amount')::numeric and not t.from_books and t.status in ('uncategorized', 'ai_suggested')
      and t.date between (v ->> 'transfer_date')::date - 5 and (v ->> 'transfer_date')::date + 5
      and app.sealed_report(t.bank_account_id, t.date) is null;
    if cardinality(v_ids) = 1 then v := v || jsonb_build_object(v_side.line, v_ids[1]); end if;
  end loop;
  return app.transfer_with_lines(p_company_id, v);
end $$;

-- ---------------------------------------------------------------- accounts that were in the books before

-- The lines of entries on bank accounts, or on one of them, in each account's currency. Openings and revaluations
-- move no money, and functions that post a bank's own line name it themselves; but what such a line moved on the
-- ledger account of a bank account that is added later has no line there yet.
create function app.write_entry_lines(p_entry_ids uuid[], p_always boolean, p_bank_account_id uuid) returns void
language sql security definer set search_path = '' as $$
  with moved as (
    select e.id, e.company_id, e.date, e.description, e.reference, b.id as bank_account_id, b.currency,
      case when count(distinct l.contact_id) = 1 then min(l.contact_id::text)::uuid end as contact_id,
      case
        when b.currency = coalesce(e.currency, c.base_currency) then sum(l.debit - l.credit)
        when b.currency = c.base_currency then sum(l.base_debit - l.base_credit)
        when sum(l.debit - l.credit) = 0 then 0
        else sum(l.base_debit - l.base_credit) * app.known_rate(e.company_id, b.currency, e.date)
      end as amount
    from public.ledgra_journal_entries e
    join public.ledgra_companies c on c.id = e.company_id
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join lateral (select * from public.ledgra_bank_accounts where company_id = e.company_id and account_id = l.account_id
      order by created_at, id limit 1) b on p_bank_account_id is null or b.id = p_bank_account_id
    where e.id = any (p_entry_ids) and (p_always or coalesce(e.source_type, '')
        not in ('opening_balance', 'migration', 'fx_revaluation', 'reversal')
      and (p_bank_account_id is not null or coalesce(e.source_type, '') not in ('bank_txn', 'bank_transfer')))
    group by e.id, c.id, b.id, b.currency
  ), rounded as (
    select *, round(amount, app.booked_digits(currency)) as rest from moved
  )
  insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
    contact_id, status, classification_source, journal_entry_id, from_books)
  select company_id, bank_account_id, date, description, reference, abs(rest), case when rest > 0 then 'credit' else 'debit' end,
    contact_id, 'posted', 'books', id, true
  from rounded where rest <> 0
$$;

create or replace function app.write_bank_lines(p_entry_id uuid, p_always boolean default false) returns void
language sql security definer set search_path = '' as $$ select app.write_entry_lines(array[p_entry_id], p_always, null) $$;

-- Money may have gone through the ledger account before anyone added the bank account. Without its lines, the
-- statement's would be posted a second time.
create function app.write_past_bank_lines() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_ids constant uuid[] := (select array_agg(distinct e.id) from public.ledgra_journal_lines l
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id
    where l.company_id = new.company_id and l.account_id = new.account_id and e.is_posted and e.reversal_id is null);
  v_id uuid;
begin
  if v_ids is null then return null; end if;
  begin
    perform app.write_entry_lines(v_ids, false, new.id);
  exception when check_violation then
    -- A day without an exchange rate keeps no other day's lines out.
    foreach v_id in array v_ids loop
      begin
        perform app.write_entry_lines(array[v_id], false, new.id);
      exception when check_violation then null;
      end;
    end loop;
  end;
  return null;
end $$;
create trigger write_past_lines after insert on public.ledgra_bank_accounts
  for each row execute function app.write_past_bank_lines();
create trigger write_past_lines_of_other after update of account_id on public.ledgra_bank_accounts
  for each row when (new.account_id <> old.account_id) execute function app.write_past_bank_lines();

-- What the bank says an account held in the end is what it holds, with what came later and what the bank doesn't
-- know yet. Postings from before its first statement are in that balance already.
alter function public.ledgra_import_bank_lines(uuid, jsonb, jsonb) rename to import_bank_lines;
alter function public.import_bank_lines(uuid, jsonb, jsonb) set schema app;
revoke all on function app.import_bank_lines(uuid, jsonb, jsonb) from public, anon, authenticated, service_role;
create function public.ledgra_import_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_statement jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_result constant jsonb := app.import_bank_lines(p_bank_account_id, p_lines, p_statement - 'closing_balance');
  v_last constant date := (select max((line ->> 'date')::date) from jsonb_array_elements(p_lines) line);
  v_first date;
begin
  if p_statement ->> 'closing_balance' is null then return v_result; end if;
  select min(date) into v_first from public.ledgra_bank_transactions where bank_account_id = p_bank_account_id and not from_books;
  update public.ledgra_bank_accounts set balance = (p_statement ->> 'closing_balance')::numeric + coalesce((
    select sum(case txn_type when 'credit' then amount else -amount end) from public.ledgra_bank_transactions
    where bank_account_id = p_bank_account_id and status <> 'excluded' and (date > v_last or from_books and date >= v_first)), 0)
  where id = p_bank_account_id;
  return v_result;
end $$;
select app.offer('public.ledgra_import_bank_lines(uuid, jsonb, jsonb)', 'authenticated');
