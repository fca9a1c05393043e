-- From a bank's line to the books and back: posting, transfers, pairs, statements, rules, feeds and cheques.

-- ---------------------------------------------------------------- what an account holds

-- What someone enters as a balance is where the account stands; each line that counts moves it on.
create function app.follow_bank_balance() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    update public.ledgra_bank_accounts b set balance = b.balance + moved.amount from (
      select bank_account_id, sum(case txn_type when 'credit' then amount else -amount end) as amount
      from new_lines where status <> 'excluded' group by 1) moved
    where b.id = moved.bank_account_id;
  elsif tg_op = 'DELETE' then
    update public.ledgra_bank_accounts b set balance = b.balance - moved.amount from (
      select bank_account_id, sum(case txn_type when 'credit' then amount else -amount end) as amount
      from old_lines where status <> 'excluded' group by 1) moved
    where b.id = moved.bank_account_id;
  else
    update public.ledgra_bank_accounts b set balance = b.balance + moved.amount from (
      select bank_account_id, sum(amount) as amount from (
        select bank_account_id, case txn_type when 'credit' then amount else -amount end as amount from new_lines where status <> 'excluded'
        union all
        select bank_account_id, case txn_type when 'credit' then -amount else amount end from old_lines where status <> 'excluded') l
      group by 1 having sum(amount) <> 0) moved
    where b.id = moved.bank_account_id;
  end if;
  return null;
end $$;
create trigger follow_balance_added after insert on public.ledgra_bank_transactions
  referencing new table as new_lines for each statement execute function app.follow_bank_balance();
create trigger follow_balance_changed after update on public.ledgra_bank_transactions
  referencing old table as old_lines new table as new_lines for each statement execute function app.follow_bank_balance();
create trigger follow_balance_removed after delete on public.ledgra_bank_transactions
  referencing old table as old_lines for each statement execute function app.follow_bank_balance();

-- Its lines and their entries are amounts of one currency on one ledger account.
create function app.keep_bank_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.currency <> old.currency and exists (select from public.ledgra_bank_transactions where bank_account_id = new.id) then
    raise exception 'This account has lines in %. Add another account for %.', old.currency, new.currency using errcode = 'PT409';
  elsif new.account_id <> old.account_id
    and exists (select from public.ledgra_bank_transactions where bank_account_id = new.id and journal_entry_id is not null)
  then
    raise exception 'Lines of this account are posted to its ledger account, so it stays.' using errcode = 'PT409';
  end if;
  return new;
end $$;
create trigger keep_bank_account before update of currency, account_id on public.ledgra_bank_accounts
  for each row execute function app.keep_bank_account();

-- ---------------------------------------------------------------- lines on their way to the books

-- A line for changing, with the books of its company taken first.
create function app.take_bank_line(p_id uuid) returns public.ledgra_bank_transactions
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_bank_transactions;
begin
  perform app.lock_books(company_id) from public.ledgra_bank_transactions where id = p_id;
  select * into v from public.ledgra_bank_transactions where id = p_id for update;
  if v.id is null then raise exception 'Bank line not found' using errcode = 'PT404'; end if;
  if app.sealed_report(v.bank_account_id, v.date) is not null then
    raise exception 'This month is reconciled and sealed. Reopen its report to change it (period_locked).'
      using errcode = 'PT409', detail = 'period_locked';
  end if;
  return v;
end $$;

-- Refuses a line that is in the books already or stays out of them.
create function app.require_open_line(v public.ledgra_bank_transactions) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if v.status = 'reconciled' or v.is_reconciled then
    raise exception 'Reconciled — already in ledger' using errcode = 'PT409', detail = 'status';
  elsif v.journal_entry_id is not null or v.status = 'posted' then
    raise exception 'Already posted' using errcode = 'PT409', detail = 'status';
  elsif v.status = 'excluded' or v.matched_to is not null then
    raise exception 'Excluded from books' using errcode = 'PT409', detail = 'status';
  end if;
end $$;

-- ---------------------------------------------------------------- transfers

-- Moves money between two bank accounts of a company with one entry for both lines. A side whose line the
-- bank has told of already names it, and that line takes the entry; the other side gets a line of the books.
create function app.transfer(p_company_id uuid, p_transfer jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  t record;
  v_from public.ledgra_bank_accounts;
  v_to public.ledgra_bank_accounts;
  v_line public.ledgra_bank_transactions;
  v_id constant uuid := gen_random_uuid();
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
  v_note text;
  v_entry uuid;
  v_lines uuid[] := '{}';
  v_side record;
begin
  perform app.require_keys(p_transfer, '{from_bank_account_id,to_bank_account_id,transfer_date,amount,reference,memo,from_line_id,to_line_id}');
  perform app.lock_books(p_company_id);
  select * into t from jsonb_to_record(p_transfer) x (from_bank_account_id uuid, to_bank_account_id uuid, transfer_date date,
    amount numeric, reference text, memo text, from_line_id uuid, to_line_id uuid);
  select * into v_from from public.ledgra_bank_accounts where id = t.from_bank_account_id and company_id = p_company_id;
  select * into v_to from public.ledgra_bank_accounts where id = t.to_bank_account_id and company_id = p_company_id;
  if v_from.id is null or v_to.id is null then
    raise exception 'One of the bank accounts could not be found' using errcode = '23514';
  elsif v_from.id = v_to.id then
    raise exception 'From and To accounts must differ' using errcode = '23514';
  elsif v_from.currency <> v_to.currency then
    raise exception 'Cannot transfer between % and % accounts without FX', v_from.currency, v_to.currency using errcode = '23514';
  elsif t.transfer_date is null then
    raise exception 'Transfer date is required' using errcode = '23514';
  end if;
  t.amount := round(t.amount, app.booked_digits(v_from.currency));
  if coalesce(t.amount, 0) <= 0 then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  end if;
  v_note := ' — ' || coalesce(nullif(trim(t.memo), ''), nullif(trim(t.reference), ''));
  v_entry := app.post_entry(p_company_id, jsonb_strip_nulls(jsonb_build_object('date', t.transfer_date,
      'description', left(concat(format('Transfer from %s to %s', v_from.account_name, v_to.account_name), v_note), 240),
      'reference', nullif(trim(t.reference), ''), 'source_type', 'bank_transfer', 'source_id', v_id, 'currency', v_from.currency,
      'exchange_rate', case when v_from.currency <> v_base then app.known_rate(p_company_id, v_from.currency, t.transfer_date) end)),
    jsonb_build_array(jsonb_build_object('account_id', v_to.account_id, 'debit', t.amount),
      jsonb_build_object('account_id', v_from.account_id, 'credit', t.amount)));

  for v_side in select * from (values (v_from.id, 'debit', t.from_line_id, 'Transfer to account'),
    (v_to.id, 'credit', t.to_line_id, 'Transfer from account')) s (bank_id, txn_type, line_id, description)
  loop
    if v_side.line_id is null then
      insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
        status, classification_source, journal_entry_id, transfer_id, from_books)
      values (p_company_id, v_side.bank_id, t.transfer_date, concat(v_side.description, v_note), nullif(trim(t.reference), ''),
        t.amount, v_side.txn_type, 'posted', 'books', v_entry, v_id, true)
      returning id into v_side.line_id;
    else
      v_line := app.take_bank_line(v_side.line_id);
      perform app.require_open_line(v_line);
      if v_line.bank_account_id <> v_side.bank_id or v_line.txn_type <> v_side.txn_type then
        raise exception 'A transfer takes money from one account and brings it to the other. These lines don''t.' using errcode = '23514';
      elsif v_line.amount <> t.amount then
        raise exception 'The transfer is %, and the bank''s line %. Post what differs, such as a fee, by itself.',
          to_char(t.amount, 'FM999999999999990.00'), to_char(v_line.amount, 'FM999999999999990.00') using errcode = '23514';
      end if;
      update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = v_entry, transfer_id = v_id
      where id = v_line.id;
    end if;
    v_lines := v_lines || v_side.line_id;
  end loop;
  return jsonb_build_object('transfer_id', v_id, 'journal_entry_id', v_entry, 'from_line_id', v_lines[1], 'to_line_id', v_lines[2]);
end $$;

-- p_transfer: from_bank_account_id, to_bank_account_id, transfer_date, amount; where they apply reference, memo, and
-- from_line_id and to_line_id, the bank's own lines of this movement.
create function public.ledgra_transfer(p_company_id uuid, p_transfer jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.post');
  return app.transfer(p_company_id, p_transfer);
end $$;
select app.offer('public.ledgra_transfer(uuid, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- posting a line

-- What a contact pays of open invoices, or is paid of open bills: the oldest first, all with one entry.
create function app.settle_with_bank_line(v public.ledgra_bank_transactions, b public.ledgra_bank_accounts, p_kind text, p_contact_id uuid, p_entry jsonb)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_name text;
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
  v_open uuid[];
  v_due numeric;
  v_left numeric := v.amount;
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
  if p_kind = 'invoice' then
    select array_agg(id order by issue_date, created_at, id), coalesce(sum(amount_due), 0) into v_open, v_due from public.ledgra_invoices
    where company_id = v.company_id and contact_id = p_contact_id and currency = b.currency and amount_due > 0
      and status in ('sent', 'viewed', 'partial');
  else
    select array_agg(id order by issue_date, created_at, id), coalesce(sum(amount_due), 0) into v_open, v_due from public.ledgra_bills
    where company_id = v.company_id and contact_id = p_contact_id and currency = b.currency and amount_due > 0
      and status in ('awaiting_payment', 'partial');
  end if;
  if v.amount > v_due + 0.01 then
    raise exception '% has open %s of % %, and this line is %. Record what is missing first, or post the line to another account.',
      v_name, p_kind, to_char(v_due, 'FM999999999999990.00'), b.currency, to_char(v.amount, 'FM999999999999990.00')
      using errcode = '23514', detail = 'more_than_owed';
  end if;
  foreach v_id in array v_open loop
    exit when v_left <= 0;
    d := app.take_document(p_kind, v_id);
    -- A cent more than is owed goes with the last of them.
    v_part := case when v_left <= (d ->> 'amount_due')::numeric or v_id = v_open[cardinality(v_open)] then v_left else (d ->> 'amount_due')::numeric end;
    v_parts := v_parts || app.payment_parts(p_kind, d, v_part);
    v_payments := v_payments || jsonb_build_object('document_id', v_id, 'amount', v_part);
    v_left := v_left - v_part;
  end loop;
  v_entry := app.post_parts(v.company_id, p_entry || jsonb_build_object('contact_id', p_contact_id),
    v_parts || app.part(v_step, 'money', v.amount, jsonb_build_object('account_id', b.account_id)));
  for d in select * from jsonb_array_elements(v_payments) loop
    perform app.write_row('ledgra_' || p_kind || '_payments', jsonb_build_object('company_id', v.company_id,
      p_kind || '_id', d -> 'document_id', 'amount', d -> 'amount', 'payment_date', v.date, 'payment_method', 'bank_transfer',
      'reference', v.reference, 'notes', nullif(v.description, ''), 'account_id', b.account_id,
      'exchange_rate', p_entry -> 'exchange_rate', 'journal_entry_id', v_entry));
    perform app.settle(p_kind, (d ->> 'document_id')::uuid);
  end loop;
  return v_entry;
end $$;

-- Posts a line with the journal lines that someone or a rule worked out for it. They balance, and they move
-- on the bank's ledger account just what the bank says; the rate is that of the day.
create function app.post_bank_line(
  p_id uuid, p_lines jsonb, p_description text default null, p_reference text default null, p_notes text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_bank_transactions := app.take_bank_line(p_id);
  b public.ledgra_bank_accounts;
  v_other public.ledgra_bank_accounts;
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_receivables constant uuid := app.posting_account(v.company_id, 'receivables');
  v_payables constant uuid := app.posting_account(v.company_id, 'payables');
  v_sum record;
  v_owed record;
  v_entry jsonb;
  v_id uuid;
begin
  perform app.require_open_line(v);
  select * into strict b from public.ledgra_bank_accounts where id = v.bank_account_id;
  select count(*) as count, sum(l.debit) as debit, sum(l.credit) as credit, coalesce(bool_or(l.debit < 0 or l.credit < 0), false) as is_below_zero,
    coalesce(sum(l.debit - l.credit) filter (where account_id = b.account_id), 0) as moved,
    (array_agg(account_id order by l.debit + l.credit desc) filter (where account_id <> b.account_id))[1] as contra,
    (array_agg(contact_id) filter (where contact_id is not null))[1] as contact_id
  into v_sum from jsonb_array_elements(p_lines) line
  cross join lateral (select (line ->> 'account_id')::uuid as account_id, coalesce((line ->> 'debit')::numeric, 0) as debit,
    coalesce((line ->> 'credit')::numeric, 0) as credit, (line ->> 'contact_id')::uuid as contact_id) l;
  if v_sum.count not between 2 and 100 or v_sum.is_below_zero or v_sum.debit <> v_sum.credit then
    raise exception 'Journal entry is unbalanced (Dr % vs Cr %).', to_char(coalesce(v_sum.debit, 0), 'FM999999999999990.00'),
      to_char(coalesce(v_sum.credit, 0), 'FM999999999999990.00') using errcode = '23514';
  elsif v_sum.moved <> (case v.txn_type when 'credit' then v.amount else -v.amount end) then
    raise exception 'The entry has to move % on the bank''s ledger account, as the line does.', to_char(v.amount, 'FM999999999999990.00')
      using errcode = '23514';
  end if;
  v_entry := jsonb_strip_nulls(jsonb_build_object('date', v.date, 'reference', coalesce(nullif(trim(p_reference), ''), v.reference),
    'description', left(coalesce(nullif(trim(p_description), ''), nullif(trim(v.description), ''), 'Bank ' || v.txn_type), 240),
    'notes', nullif(trim(p_notes), ''), 'source_type', 'bank_txn', 'source_id', v.id, 'currency', b.currency,
    'exchange_rate', case when b.currency <> v_base then app.known_rate(v.company_id, b.currency, v.date) end));

  -- Money between two accounts of the company is one movement with a line at either bank.
  select * into v_other from public.ledgra_bank_accounts where company_id = v.company_id and id <> b.id
    and account_id in (select (line ->> 'account_id')::uuid from jsonb_array_elements(p_lines) line) limit 1;
  -- What customers owe and what suppliers are owed stands in invoices and bills, not in the ledger alone.
  select case when a.id = v_receivables or a.sub_type = 'accounts_receivable' then 'invoice' else 'bill' end as kind
  into v_owed from public.ledgra_accounts a
  where a.company_id = v.company_id and a.id in (select (line ->> 'account_id')::uuid from jsonb_array_elements(p_lines) line)
    and (a.sub_type in ('accounts_receivable', 'accounts_payable') or a.id in (v_receivables, v_payables)) limit 1;
  if (v_other.id is not null or v_owed.kind is not null) and v_sum.count > 2 then
    raise exception 'Take the tax rate off: tax stands on the invoice or bill, and a transfer has none.' using errcode = '23514';
  elsif v_other.id is not null then
    return (app.transfer(v.company_id, jsonb_build_object('from_bank_account_id', case v.txn_type when 'debit' then b.id else v_other.id end,
      'to_bank_account_id', case v.txn_type when 'debit' then v_other.id else b.id end, 'transfer_date', v.date, 'amount', v.amount,
      'reference', v.reference, 'memo', coalesce(nullif(trim(p_notes), ''), v.description),
      case v.txn_type when 'debit' then 'from_line_id' else 'to_line_id' end, v.id)) ->> 'journal_entry_id')::uuid;
  elsif v_owed.kind = 'invoice' and v.txn_type = 'debit' then
    raise exception 'Money that goes back to a customer belongs to a credit note or retainer. Refund it there, and match this line with it.'
      using errcode = '23514';
  elsif v_owed.kind = 'bill' and v.txn_type = 'credit' then
    raise exception 'Money that a supplier gives back pays no bill. Post it to the account of the cost.' using errcode = '23514';
  elsif v_owed.kind is not null then
    v_id := app.settle_with_bank_line(v, b, v_owed.kind, v_sum.contact_id, v_entry);
  else
    v_id := app.post_entry(v.company_id, v_entry, (
      select jsonb_agg(jsonb_strip_nulls(jsonb_build_object('account_id', line -> 'account_id', 'debit', line -> 'debit', 'credit', line -> 'credit',
        'description', line -> 'description', 'contact_id', line -> 'contact_id', 'tax_rate_id', line -> 'tax_rate_id',
        'tax_amount', line -> 'tax_amount')) order by n)
      from jsonb_array_elements(p_lines) with ordinality l (line, n)));
  end if;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = v_id,
    contra_account_id = coalesce(contra_account_id, v_sum.contra), contact_id = coalesce(contact_id, v_sum.contact_id)
  where id = v.id;
  return v_id;
end $$;

create function public.ledgra_post_bank_txn(
  p_txn_id uuid, p_lines jsonb, p_description text default null, p_reference text default null, p_notes text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  return app.post_bank_line(p_txn_id, p_lines, p_description, p_reference, p_notes);
end $$;
select app.offer('public.ledgra_post_bank_txn(uuid, jsonb, text, text, text)', 'authenticated');

-- ---------------------------------------------------------------- pairs

-- Ties the bank's line to the line that a posting wrote for the same movement.
create function public.ledgra_match_bank_lines(p_line_id uuid, p_candidate_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  c public.ledgra_bank_transactions;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_line_id), 'banking.edit');
  v := app.take_bank_line(p_line_id);
  c := app.take_bank_line(p_candidate_id);
  perform app.require_open_line(v);
  if v.from_books or not c.from_books then
    raise exception 'A bank''s line is matched with one that the books wrote.' using errcode = '23514';
  elsif c.matched_to is not null or c.journal_entry_id is null or c.status <> 'posted' or c.is_reconciled then
    raise exception 'That posting is matched already.' using errcode = 'PT409', detail = 'matched';
  elsif (v.bank_account_id, v.txn_type, v.amount) is distinct from (c.bank_account_id, c.txn_type, c.amount) then
    raise exception 'Both lines have to be of the same account, direction and amount.' using errcode = '23514';
  end if;
  update public.ledgra_bank_transactions set status = 'excluded', matched_to = v.id where id = c.id;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = c.journal_entry_id, transfer_id = c.transfer_id
  where id = v.id;
end $$;
select app.offer('public.ledgra_match_bank_lines(uuid, uuid)', 'authenticated');

-- Many pairs, each by itself: line_id and candidate_id. Answers how many were tied.
create function public.ledgra_match_bank_pairs(p_company_id uuid, p_pairs jsonb) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count int := 0;
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if jsonb_array_length(p_pairs) > 2000 then raise exception 'At most 2,000 pairs are matched at once.' using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  for v in select * from jsonb_to_recordset(p_pairs) x (line_id uuid, candidate_id uuid) loop
    begin
      perform public.ledgra_match_bank_lines(v.line_id, v.candidate_id);
      v_count := v_count + 1;
    exception when others then
      -- Someone has taken one of the two since they were compared.
      null;
    end;
  end loop;
  return v_count;
end $$;
select app.offer('public.ledgra_match_bank_pairs(uuid, jsonb)', 'authenticated');

create function app.unmatch_bank_line(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_bank_transactions := app.take_bank_line(p_id);
  v_candidate constant uuid := (select id from public.ledgra_bank_transactions where matched_to = p_id);
begin
  if v_candidate is null then
    raise exception 'This line isn''t matched.' using errcode = 'PT409', detail = 'status';
  elsif v.is_reconciled then
    raise exception 'Reconciled — unreconcile first' using errcode = 'PT409', detail = 'status';
  end if;
  perform app.take_bank_line(v_candidate);
  update public.ledgra_bank_transactions set journal_entry_id = null, transfer_id = null,
    status = case when contra_account_id is null then 'uncategorized' else 'categorized' end
  where id = p_id;
  update public.ledgra_bank_transactions set status = 'posted', matched_to = null where id = v_candidate;
end $$;

create function public.ledgra_unmatch_bank_line(p_line_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_line_id), 'banking.edit');
  perform app.unmatch_bank_line(p_line_id);
end $$;
select app.offer('public.ledgra_unmatch_bank_line(uuid)', 'authenticated');

-- ---------------------------------------------------------------- taking a line back

-- Undoes what was done with a line: its pair is parted, or its entry reversed with the payments it made. The
-- reversal stands on the entry's own day where that is open, so that no month shows the mistake.
create function public.ledgra_unpost_bank_txn(p_txn_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  e public.ledgra_journal_entries;
  v_invoices uuid[];
  v_bills uuid[];
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  v := app.take_bank_line(p_txn_id);
  if v.is_reconciled or v.status = 'reconciled' then
    raise exception 'Reconciled — unreconcile first' using errcode = 'PT409', detail = 'status';
  elsif v.journal_entry_id is null or v.matched_to is not null then
    raise exception 'This line isn''t posted.' using errcode = 'PT409', detail = 'status';
  elsif exists (select from public.ledgra_bank_transactions where matched_to = v.id) then
    perform app.unmatch_bank_line(v.id);
    return;
  end if;
  select * into strict e from public.ledgra_journal_entries where id = v.journal_entry_id;
  if e.source_type not in ('bank_txn', 'bank_transfer') then
    raise exception 'This line came with entry %. Take that back where it was recorded, and the line goes with it.',
      coalesce(e.entry_number, '"' || e.description || '"') using errcode = 'PT409', detail = 'elsewhere';
  end if;
  -- A transfer's other line may be in a month that is sealed.
  perform app.take_bank_line(id) from public.ledgra_bank_transactions where journal_entry_id = e.id and id <> v.id;
  if exists (select from public.ledgra_bank_transactions where journal_entry_id = e.id and is_reconciled) then
    raise exception 'The other line of this transfer is reconciled — unreconcile it first' using errcode = 'PT409', detail = 'status';
  end if;
  perform app.reverse_entry(e.id, case when app.closed_because(e.company_id, e.date,
    (select array_agg(account_id) from public.ledgra_journal_lines where journal_entry_id = e.id)) is null then e.date end, p_reason);
  with gone as (delete from public.ledgra_invoice_payments where journal_entry_id = e.id returning invoice_id)
  select array_agg(distinct invoice_id) into v_invoices from gone;
  with gone as (delete from public.ledgra_bill_payments where journal_entry_id = e.id returning bill_id)
  select array_agg(distinct bill_id) into v_bills from gone;
  perform app.settle('invoice', id) from unnest(v_invoices) id;
  perform app.settle('bill', id) from unnest(v_bills) id;
end $$;
select app.offer('public.ledgra_unpost_bank_txn(uuid, text)', 'authenticated');

-- One entry may have paid several documents, so no payment of it goes by itself.
alter function public.ledgra_delete_payment(text, uuid, text) rename to delete_payment;
alter function public.delete_payment(text, uuid, text) set schema app;
revoke all on function app.delete_payment(text, uuid, text) from public, anon, authenticated, service_role;
create function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.ledgra_journal_entries e where source_type = 'bank_txn' and id in (
      select journal_entry_id from public.ledgra_invoice_payments where p_kind <> 'bill' and id = p_payment_id
      union all select journal_entry_id from public.ledgra_bill_payments where p_kind = 'bill' and id = p_payment_id))
  then
    raise exception 'This was paid by a line of the bank. Take that line back under Transactions, and the payment goes with it.'
      using errcode = 'PT409';
  end if;
  perform app.delete_payment(p_kind, p_payment_id, p_reason);
end $$;
select app.offer('public.ledgra_delete_payment(text, uuid, text)', 'authenticated');

alter function app.standing_document(uuid) rename to standing_document_elsewhere;
create function app.standing_document(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select case e.source_type when 'bank_transfer' then 'a transfer between bank accounts' else 'a line of the bank' end
    from public.ledgra_journal_entries e join public.ledgra_bank_transactions t on t.journal_entry_id = e.id
    where e.id = p_entry_id and e.source_type in ('bank_txn', 'bank_transfer') limit 1), app.standing_document_elsewhere(p_entry_id))
$$;

-- Many lines, each by itself: one that is refused says why and holds up none of the others.
create function public.ledgra_post_bank_txns(p_company_id uuid, p_items jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_results jsonb := '[]';
begin
  perform app.require_finance(p_company_id, 'banking.post');
  if jsonb_array_length(p_items) > 500 then raise exception 'At most 500 lines are posted at once.' using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  for v in select * from jsonb_array_elements(p_items) loop
    begin
      if not exists (select from public.ledgra_bank_transactions where id = (v ->> 'txn_id')::uuid and company_id = p_company_id) then
        raise exception 'Bank line not found' using errcode = 'PT404';
      end if;
      perform app.post_bank_line((v ->> 'txn_id')::uuid, v -> 'lines', v ->> 'description', v ->> 'reference', v ->> 'notes');
      v_results := v_results || jsonb_build_object('txnId', v -> 'txn_id', 'ok', true);
    exception when others then
      v_results := v_results || jsonb_build_object('txnId', v -> 'txn_id', 'ok', false, 'error', sqlerrm);
    end;
  end loop;
  return v_results;
end $$;
select app.offer('public.ledgra_post_bank_txns(uuid, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- the list of lines

-- Lines of one day stand in the order in which they came.
create index on public.ledgra_bank_transactions (company_id, date desc, created_at desc, id desc);
create index on public.ledgra_bank_transactions (bank_account_id, date desc, created_at desc, id desc);
create index on public.ledgra_bank_transactions (company_id, status) where status in ('uncategorized', 'ai_suggested', 'categorized');

-- A part of the list, whatever its length, with the rule that decided about a line and what the accounts held
-- after the first one. Who filters by anything
-- but account and day sees lines with gaps between them, and no balances.
--
-- p_filter: bank_account_id, from, to, statuses, txn_type, search.
create function public.ledgra_bank_lines(p_company_id uuid, p_filter jsonb default '{}', p_offset int default 0, p_limit int default 100)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_account constant uuid := nullif(p_filter ->> 'bank_account_id', '');
  v_from constant date := coalesce(nullif(p_filter ->> 'from', '')::date, '-infinity');
  v_to constant date := coalesce(nullif(p_filter ->> 'to', '')::date, 'infinity');
  v_statuses constant text[] := (select array_agg(s) from jsonb_array_elements_text(app.list(p_filter -> 'statuses')) s);
  v_type constant text := nullif(p_filter ->> 'txn_type', '');
  v_search constant text := '%' || replace(replace(replace(nullif(trim(p_filter ->> 'search'), ''), '\', '\\'), '%', '\%'), '_', '\_') || '%';
  v_scope constant text := case when v_account is null then 'company_id = $1' else 'company_id = $1 and bank_account_id = $2' end;
  v_where constant text := v_scope || ' and matched_to is null and date between $3 and $4'
    || case when v_statuses is not null then ' and status = any ($5)' else '' end
    || case when v_type is not null then ' and txn_type = $6' else '' end
    || case when v_search is not null then ' and (description ilike $7 or reference ilike $7 or category ilike $7 or amount::text like $7)' else '' end;
  v_has_balances constant boolean := v_statuses is null and v_type is null and v_search is null;
  v_rows jsonb;
  v_held jsonb;
  v_count bigint;
begin
  perform app.require_finance(p_company_id, 'banking.view');
  execute 'select count(*) from public.ledgra_bank_transactions where ' || v_where
  into v_count using p_company_id, v_account, v_from, v_to, v_statuses, v_type, v_search;
  execute 'select coalesce(jsonb_agg(to_jsonb(t) || jsonb_build_object(
      ''is_matched'', exists (select from public.ledgra_bank_transactions m where m.matched_to = t.id),
      ''rule'', case when classification_source = ''rule'' then (
        select jsonb_build_object(''name'', r.name, ''reason'', a.reason) from public.ledgra_bank_rule_applications a
        left join public.ledgra_bank_rules r on r.id = a.rule_id where a.transaction_id = t.id order by a.applied_at desc limit 1) end)
      order by date desc, created_at desc, id desc), ''[]'') from (
      select * from public.ledgra_bank_transactions where ' || v_where || '
      order by date desc, created_at desc, id desc offset $8 limit $9) t'
  into v_rows using p_company_id, v_account, v_from, v_to, v_statuses, v_type, v_search, greatest(p_offset, 0), least(p_limit, 500);
  if v_has_balances and v_rows <> '[]' then
    -- What the accounts hold now, without what came after the first of these lines.
    execute 'select jsonb_object_agg(b.id, b.balance - coalesce(l.later, 0)) from public.ledgra_bank_accounts b
      left join (select bank_account_id, sum(case txn_type when ''credit'' then amount else -amount end) as later
        from public.ledgra_bank_transactions
        where ' || v_scope || ' and status <> ''excluded'' and date >= $3 and (date, created_at, id) > ($3, $4, $5) group by 1) l on l.bank_account_id = b.id
      where b.company_id = $1' || case when v_account is null then '' else ' and b.id = $2' end
    into v_held using p_company_id, v_account, (v_rows #>> '{0,date}')::date, (v_rows #>> '{0,created_at}')::timestamptz, (v_rows #>> '{0,id}')::uuid;
  end if;
  return jsonb_build_object('count', v_count, 'rows', v_rows, 'held', v_held);
end $$;
select app.offer('public.ledgra_bank_lines(uuid, jsonb, int, int)', 'authenticated');

-- How many lines wait for what, by account.
create function public.ledgra_bank_line_counts(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  return (select coalesce(jsonb_agg(jsonb_build_object('bank_account_id', bank_account_id, 'status', status, 'count', count)), '[]') from (
    select bank_account_id, status, count(*) as count from public.ledgra_bank_transactions
    where company_id = p_company_id and status in ('uncategorized', 'ai_suggested', 'categorized') group by 1, 2) c);
end $$;
select app.offer('public.ledgra_bank_line_counts(uuid)', 'authenticated');

-- ---------------------------------------------------------------- statements

create table public.ledgra_bank_statements (
  like app.finance_record including all,
  bank_account_id uuid,
  file_name text not null,
  account_holder text,
  account_number text,
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  line_count int not null default 0,
  -- So many of its lines were new.
  added_count int not null default 0,
  uploaded_at timestamptz not null default now()
);
select app.tie_finance('public.ledgra_bank_statements', '{"bank_account_id": "ledgra_bank_accounts"}');
create table public.ledgra_bank_statement_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  statement_id uuid not null,
  line_number int not null,
  date date,
  value_date date,
  reference_number text,
  description text,
  amount numeric not null default 0,
  balance numeric not null default 0
);
select app.tie_finance_lines('public.ledgra_bank_statement_lines', 'statement_id', 'ledgra_bank_statements');
create index on public.ledgra_bank_statement_lines (statement_id, line_number);
select app.protect_finance(name::regclass, 'banking.view', 'banking.edit'), app.only_read(name::regclass)
from unnest('{public.ledgra_bank_statements,public.ledgra_bank_statement_lines}'::text[]) name;
grant delete on public.ledgra_bank_statements to authenticated;

-- By what a line is known when its file, or one that overlaps it, comes again.
create function app.bank_line_key(p_date date, p_txn_type text, p_amount numeric, p_description text, p_reference text) returns text
language sql immutable set search_path = '' as $$
  select concat_ws('|', p_date - date '2000-01-01', p_txn_type, trim_scale(p_amount),
    lower(regexp_replace(trim(p_description), '\s+', ' ', 'g')), lower(trim(p_reference)))
$$;

-- Adds the lines that an account doesn't have yet: of those that are alike, as many as the file has more of.
-- p_lines: a list of date, description, amount, txn_type; where they apply reference, category.
create function app.add_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_from_feed boolean default false) returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_ids uuid[];
  v_bad bigint;
begin
  -- Who brings the same file at the same moment waits here.
  perform app.lock_books(company_id) from public.ledgra_bank_accounts where id = p_bank_account_id;
  select * into strict b from public.ledgra_bank_accounts where id = p_bank_account_id for update;
  create temp table if not exists given_bank_lines (n bigint, date date, description text, amount numeric, txn_type text, reference text,
    category text, key text) on commit drop;
  truncate pg_temp.given_bank_lines;
  insert into pg_temp.given_bank_lines
  select n, l.date, coalesce(trim(l.description), ''), round(l.amount, app.booked_digits(b.currency)), l.txn_type, nullif(trim(l.reference), ''),
    nullif(trim(l.category), ''), app.bank_line_key(l.date, l.txn_type, round(l.amount, app.booked_digits(b.currency)), l.description, nullif(trim(l.reference), ''))
  from jsonb_array_elements(p_lines) with ordinality x (line, n)
  cross join lateral jsonb_to_record(x.line) l (date date, description text, amount numeric, txn_type text, reference text, category text);
  select min(n) into v_bad from pg_temp.given_bank_lines where date is null or amount is null or amount < 0 or txn_type is null;
  if v_bad is not null then
    raise exception 'Line % has no date or no amount. Nothing was imported.', v_bad using errcode = '23514';
  end if;
  with known as (
    select app.bank_line_key(date, txn_type, amount, description, reference) as key, count(*) as count from public.ledgra_bank_transactions
    where bank_account_id = b.id and not from_books
      and date between (select min(date) from pg_temp.given_bank_lines) and (select max(date) from pg_temp.given_bank_lines) group by 1
  ), numbered as (
    select *, row_number() over (partition by key order by n) as nth from pg_temp.given_bank_lines
  ), added as (
    insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, amount, txn_type, reference, category, feed_imported)
    select b.company_id, b.id, g.date, g.description, g.amount, g.txn_type, g.reference, g.category, p_from_feed
    from numbered g left join known k on k.key = g.key where g.nth > coalesce(k.count, 0) order by g.n
    returning id
  )
  select coalesce(array_agg(id), '{}') into v_ids from added;
  return v_ids;
end $$;

-- Brings a bank's statement in, whole or not at all, and keeps what the file said.
--
-- p_lines: in the order in which things happened, as for app.add_bank_lines and with value_date and balance.
-- p_statement: file_name, account_holder, account_number, currency; and closing_balance where the file's
--   running balances agree with its amounts.
create function public.ledgra_import_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_statement jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_ids uuid[];
  v_id uuid;
  v_last date;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.edit');
  if jsonb_array_length(p_lines) not between 1 and 20000 then
    raise exception 'A statement has 1 to 20,000 lines. Split a longer one.' using errcode = '22023';
  end if;
  v_ids := app.add_bank_lines(b.id, p_lines);
  insert into public.ledgra_bank_statements (company_id, bank_account_id, file_name, account_holder, account_number, currency, line_count, added_count)
  values (b.company_id, b.id, coalesce(p_statement ->> 'file_name', 'Statement'), nullif(p_statement ->> 'account_holder', ''),
    nullif(p_statement ->> 'account_number', ''), coalesce(nullif(p_statement ->> 'currency', ''), b.currency), jsonb_array_length(p_lines), cardinality(v_ids))
  returning id into v_id;
  insert into public.ledgra_bank_statement_lines (company_id, statement_id, line_number, date, value_date, reference_number, description, amount, balance)
  select b.company_id, v_id, n, l.date, l.value_date, nullif(trim(l.reference), ''), nullif(trim(l.description), ''),
    case l.txn_type when 'credit' then l.amount else -l.amount end, coalesce(l.balance, 0)
  from jsonb_array_elements(p_lines) with ordinality x (line, n)
  cross join lateral jsonb_to_record(x.line) l (date date, value_date date, reference text, description text, amount numeric, txn_type text, balance numeric);
  if p_statement ->> 'closing_balance' is not null then
    select max((line ->> 'date')::date) into v_last from jsonb_array_elements(p_lines) line;
    -- The bank doesn't know yet what the books alone tell of.
    update public.ledgra_bank_accounts set balance = (p_statement ->> 'closing_balance')::numeric + coalesce((
      select sum(case txn_type when 'credit' then amount else -amount end) from public.ledgra_bank_transactions
      where bank_account_id = b.id and status <> 'excluded' and (date > v_last or from_books)), 0)
    where id = b.id;
  end if;
  return jsonb_build_object('statement_id', v_id, 'added', to_jsonb(v_ids), 'known', jsonb_array_length(p_lines) - cardinality(v_ids));
end $$;
select app.offer('public.ledgra_import_bank_lines(uuid, jsonb, jsonb)', 'authenticated');

-- ---------------------------------------------------------------- rules

create table public.ledgra_bank_rules (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  priority int not null default 100,
  is_active boolean not null default true,
  bank_account_id uuid,
  conditions jsonb not null default '[]' check (jsonb_typeof(conditions) = 'array'),
  actions jsonb not null default '{}' check (jsonb_typeof(actions) = 'object'),
  auto_create_journal boolean not null default false,
  description text
);
select app.tie_finance('public.ledgra_bank_rules', '{"bank_account_id": "ledgra_bank_accounts"}');
select app.protect_finance('public.ledgra_bank_rules', 'banking.view', 'banking.edit');
select app.audit_finance('public.ledgra_bank_rules', 'bank_rule');
select app.announce('public.ledgra_bank_rules');

-- What a rule did stays told when the rule or the line is gone.
create table public.ledgra_bank_rule_applications (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  rule_id uuid not null,
  transaction_id uuid not null,
  actions_taken jsonb not null default '{}',
  -- The conditions that held, in words.
  reason text,
  applied_at timestamptz not null default clock_timestamp(),
  source text not null default 'manual' check (source in ('manual', 'scheduled', 'auto'))
);
select app.tie_finance('public.ledgra_bank_rule_applications');
create index on public.ledgra_bank_rule_applications (company_id, applied_at desc);
create index on public.ledgra_bank_rule_applications (rule_id, applied_at desc);
create index on public.ledgra_bank_rule_applications (transaction_id, applied_at desc);
select app.protect_finance('public.ledgra_bank_rule_applications', 'banking.view', 'banking.edit'), app.only_read('public.ledgra_bank_rule_applications');

-- Writes what rules decided. A line that someone else has taken on meanwhile is left to them, so two runs at
-- once never do a line twice.
--
-- p_items: a list of txn_id, rule_id, reason; and for a rule that posts, lines, the journal lines.
create function app.apply_bank_rules(p_company_id uuid, p_items jsonb, p_source text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  i record;
  r public.ledgra_bank_rules;
  v public.ledgra_bank_transactions;
  v_applied int := 0;
  v_skipped int := 0;
  v_posted int := 0;
  v_failed int := 0;
  v_error text;
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if jsonb_array_length(p_items) > 500 then raise exception 'At most 500 lines are classified at once.' using errcode = '22023'; end if;
  perform app.lock_books(p_company_id);
  for i in select x.* from jsonb_array_elements(p_items) item
    cross join lateral jsonb_to_record(item) x (txn_id uuid, rule_id uuid, reason text, lines jsonb)
  loop
    begin
      select * into r from public.ledgra_bank_rules where id = i.rule_id and company_id = p_company_id;
      v := app.take_bank_line(i.txn_id);
      if r.id is null or v.company_id <> p_company_id or v.status not in ('uncategorized', 'ai_suggested') then
        v_skipped := v_skipped + 1;
        continue;
      end if;
      update public.ledgra_bank_transactions set contra_account_id = nullif(r.actions ->> 'contra_account_id', '')::uuid,
        contact_id = nullif(r.actions ->> 'contact_id', '')::uuid, tax_rate_id = nullif(r.actions ->> 'tax_rate_id', '')::uuid,
        classification_notes = nullif(trim(r.actions ->> 'notes'), ''), classification_source = 'rule', status = 'categorized',
        categorized_at = now(), categorized_by = auth.uid()
      where id = v.id;
      insert into public.ledgra_bank_rule_applications (company_id, rule_id, transaction_id, actions_taken, reason, source)
      values (p_company_id, r.id, v.id, r.actions, i.reason, p_source);
      v_applied := v_applied + 1;
    exception when others then
      v_skipped := v_skipped + 1;
      v_error := coalesce(v_error, sqlerrm);
      continue;
    end;
    continue when not r.auto_create_journal;
    begin
      perform app.require_finance(p_company_id, 'banking.post');
      if i.lines is null then raise exception 'Its tax rate has no account for this direction.'; end if;
      perform app.post_bank_line(v.id, i.lines, null, null, r.actions ->> 'notes');
      v_posted := v_posted + 1;
    exception when others then
      v_failed := v_failed + 1;
      v_error := coalesce(v_error, sqlerrm);
    end;
  end loop;
  return jsonb_build_object('applied', v_applied, 'skipped', v_skipped, 'posted', v_posted, 'postFailed', v_failed, 'error', v_error);
end $$;

create function public.ledgra_apply_bank_rules(p_company_id uuid, p_items jsonb, p_source text default 'manual') returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  return app.apply_bank_rules(p_company_id, p_items, case p_source when 'auto' then 'auto' else 'manual' end);
end $$;
select app.offer('public.ledgra_apply_bank_rules(uuid, jsonb, text)', 'authenticated');

-- ---------------------------------------------------------------- rules by the clock

create table public.ledgra_rules_schedule (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  preset text not null check (preset in ('every_15_min', 'hourly', 'daily', 'weekdays', 'weekly')),
  time_of_day text check (time_of_day ~ '^([01]\d|2[0-3]):[0-5]\d$'),
  day_of_week int check (day_of_week between 0 and 6),
  enabled boolean not null default true,
  next_due_at timestamptz not null,
  last_run_at timestamptz,
  last_result jsonb,
  last_error text
);
select app.tie_finance('public.ledgra_rules_schedule');
select app.protect_finance('public.ledgra_rules_schedule', 'banking.view', 'banking.edit');
select app.announce('public.ledgra_rules_schedule');
revoke insert, update on public.ledgra_rules_schedule from authenticated;
grant insert (id, company_id, name, preset, time_of_day, day_of_week, enabled, next_due_at) on public.ledgra_rules_schedule to authenticated;
grant update (name, preset, time_of_day, day_of_week, enabled, next_due_at) on public.ledgra_rules_schedule to authenticated;

create function app.await_bank_rules() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-bank-rules', jsonb_build_object('schedule_id', new.id, 'lane', new.company_id),
    new.next_due_at, new.id || ' ' || new.next_due_at || ' ' || clock_timestamp());
  return null;
end $$;
create trigger await after insert or update of next_due_at, enabled on public.ledgra_rules_schedule
  for each row when (new.enabled) execute function app.await_bank_rules();

-- For the server: a scheduled run may do what the person may who set it up.
create function public.ledgra_apply_scheduled_rules(p_schedule_id uuid, p_items jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.ledgra_rules_schedule := (select s from public.ledgra_rules_schedule s where id = p_schedule_id);
  v_claims constant text := current_setting('request.jwt.claims', true);
  v_result jsonb;
begin
  perform set_config('request.jwt.claims', jsonb_build_object('sub', v.created_by, 'role', 'authenticated')::text, true);
  v_result := app.apply_bank_rules(v.company_id, p_items, 'scheduled');
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
  return v_result;
end $$;
select app.offer('public.ledgra_apply_scheduled_rules(uuid, jsonb)', 'service_role');

-- ---------------------------------------------------------------- cheques

create table public.ledgra_cheques (
  like app.finance_record including all,
  bank_account_id uuid not null,
  contact_id uuid,
  payee text not null check (trim(payee) <> ''),
  cheque_number text,
  cheque_date date not null,
  amount numeric not null check (amount > 0),
  memo text,
  status text not null default 'draft' check (status in ('draft', 'printed', 'issued', 'voided')),
  printed_at timestamptz,
  voided_at timestamptz,
  void_reason text
);
select app.tie_finance('public.ledgra_cheques', '{"bank_account_id": "ledgra_bank_accounts", "contact_id": "ledgra_contacts"}');
create index on public.ledgra_cheques (company_id, cheque_date desc, id);
create unique index one_cheque_per_number on public.ledgra_cheques (bank_account_id, cheque_number) where cheque_number is not null;
select app.protect_finance('public.ledgra_cheques', 'banking.view', 'banking.edit');
select app.audit_finance('public.ledgra_cheques', 'cheque');
select app.announce('public.ledgra_cheques');

-- ---------------------------------------------------------------- feeds

-- A bank that tells of its lines through an outside service, once someone has allowed that at the bank.
create table public.ledgra_bank_feed_connections (
  like app.finance_record including all,
  bank_account_id uuid not null,
  provider text not null,
  institution_id text,
  institution_name text,
  status text not null default 'pending',
  -- The service's own number of the permission, and where the bank asks for it.
  consent_id text,
  link text,
  last_synced_at timestamptz,
  last_error text
);
select app.tie_finance('public.ledgra_bank_feed_connections', '{"bank_account_id": "ledgra_bank_accounts"}');
select app.protect_finance('public.ledgra_bank_feed_connections', 'banking.view', 'banking.edit');
select app.only_read('public.ledgra_bank_feed_connections');
grant delete on public.ledgra_bank_feed_connections to authenticated;
select app.audit_finance('public.ledgra_bank_feed_connections', 'bank_feed', 'accounting', '{last_synced_at,last_error,link}');

-- What a feed brought, with how the connection stands after it.
create function public.ledgra_store_feed_lines(p_connection_id uuid, p_lines jsonb, p_status text, p_error text default null) returns integer
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_feed_connections;
  v_added uuid[] := '{}';
begin
  select * into v from public.ledgra_bank_feed_connections where id = p_connection_id for update;
  if v.id is null then return 0; end if;
  if jsonb_array_length(p_lines) > 0 then v_added := app.add_bank_lines(v.bank_account_id, p_lines, true); end if;
  update public.ledgra_bank_feed_connections set status = p_status, last_error = p_error,
    last_synced_at = case when p_error is null and p_status = 'connected' then now() else last_synced_at end
  where id = v.id;
  return cardinality(v_added);
end $$;
select app.offer('public.ledgra_store_feed_lines(uuid, jsonb, text, text)', 'service_role');

-- How often each rule was applied, and when last: counted here, past any limit of rows.
create function public.ledgra_bank_rule_stats(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  return (select coalesce(jsonb_agg(jsonb_build_object('rule_id', rule_id, 'applied_count', count, 'last_applied_at', last)), '[]') from (
    select rule_id, count(*) as count, max(applied_at) as last from public.ledgra_bank_rule_applications
    where company_id = p_company_id group by 1) s);
end $$;
select app.offer('public.ledgra_bank_rule_stats(uuid)', 'authenticated');
