-- Reconciling a month of a bank account: signing it off, sealing it, and opening it again.

select app.number_documents('reconciliation', 'public.ledgra_reconciliation_reports', 'report_number');

-- What a report of a period speaks of: all that the bank told in it, and the postings that someone saw on the
-- statement. A posting that the bank hasn't told of yet, such as a cheque on its way, waits for a later month.
create function app.lines_to_reconcile(p_bank_account_id uuid, p_start date, p_end date)
returns setof public.ledgra_bank_transactions language sql stable security definer set search_path = '' as $$
  select * from public.ledgra_bank_transactions
  where bank_account_id = p_bank_account_id and date <= p_end and reconciliation_report_id is null and matched_to is null
    and case when from_books then is_reconciled else date >= p_start end
$$;

create function app.signed_sum(p_type text, p_amount numeric) returns numeric language sql immutable set search_path = '' as $$
  select case p_type when 'credit' then p_amount else -p_amount end
$$;

-- The digest of a sealed report: its figures, its lines and who signed. Any later change to one of them shows.
create function app.seal_of(p_report_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select encode(sha256(convert_to(jsonb_build_object(
    'report', jsonb_build_array(r.id, r.bank_account_id, r.period_start, r.period_end, trim_scale(r.opening_balance),
      trim_scale(r.closing_balance), r.report_number),
    'signed', (select jsonb_build_array(s.id, s.signature_name, s.notes, s.statement_file_sha256)
      from public.ledgra_reconciliation_signoffs s where s.report_id = r.id and s.revoked_at is null),
    'lines', (select jsonb_agg(jsonb_build_array(t.id, t.date, trim_scale(t.amount), t.txn_type, t.description, t.reference, t.status,
        t.journal_entry_id) order by t.date, t.id)
      from public.ledgra_bank_transactions t where t.reconciliation_report_id = r.id))::text, 'utf8')), 'hex')
  from public.ledgra_reconciliation_reports r where r.id = p_report_id
$$;

-- A draft's figures, from the lines as they are.
create function app.sum_up_report(p_id uuid) returns public.ledgra_reconciliation_reports
language sql security definer set search_path = '' as $$
  with lines as (
    select coalesce(sum(app.signed_sum(l.txn_type, l.amount)) filter (where l.status <> 'excluded'), 0) as moved
    from public.ledgra_reconciliation_reports r
    cross join lateral app.lines_to_reconcile(r.bank_account_id, r.period_start, r.period_end) l
    where r.id = p_id
  )
  update public.ledgra_reconciliation_reports set ledger_balance = opening_balance + moved,
    difference = closing_balance - opening_balance - moved
  from lines where id = p_id returning ledgra_reconciliation_reports.*
$$;

create function app.make_reconciliation_report(
  p_bank_account_id uuid, p_start date, p_end date, p_opening numeric, p_closing numeric
) returns public.ledgra_reconciliation_reports language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := (select company_id from public.ledgra_bank_accounts where id = p_bank_account_id);
  v_id uuid;
begin
  perform app.lock_books(v_company);
  if exists (
    select from public.ledgra_reconciliation_reports
    where bank_account_id = p_bank_account_id and status = 'signed_off' and period_start <= p_end and period_end >= p_start)
  then
    raise exception 'Part of this period is reconciled and sealed already (period_locked).' using errcode = 'PT409', detail = 'period_locked';
  end if;
  -- A month that was opened again keeps its report and number.
  update public.ledgra_reconciliation_reports set period_start = p_start, period_end = p_end,
    opening_balance = coalesce(p_opening, 0), closing_balance = coalesce(p_closing, 0)
  where id = (select id from public.ledgra_reconciliation_reports where bank_account_id = p_bank_account_id and status = 'draft'
    and reopened_at is not null and period_start <= p_end and period_end >= p_start order by period_end desc limit 1)
  returning id into v_id;
  if v_id is null then
    insert into public.ledgra_reconciliation_reports (company_id, bank_account_id, period_start, period_end, opening_balance, closing_balance)
    values (v_company, p_bank_account_id, p_start, p_end, coalesce(p_opening, 0), coalesce(p_closing, 0)) returning id into v_id;
  end if;
  return app.sum_up_report(v_id);
end $$;

create function public.ledgra_create_reconciliation_report(
  p_bank_account_id uuid, p_period_start date, p_period_end date, p_opening_balance numeric default 0, p_closing_balance numeric default 0
) returns setof public.ledgra_reconciliation_reports language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_bank_accounts where id = p_bank_account_id), 'banking.edit');
  return next app.make_reconciliation_report(p_bank_account_id, p_period_start, p_period_end, p_opening_balance, p_closing_balance);
end $$;
select app.offer('public.ledgra_create_reconciliation_report(uuid, date, date, numeric, numeric)', 'authenticated');

-- Signs a draft off and seals it, if all its lines are in the books or left out of them, all were seen at the
-- bank, and they lead from the statement's opening to its closing balance.
create function app.seal_report(p_id uuid, p_signature text, p_notes text, p_file jsonb) returns uuid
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
  insert into public.ledgra_reconciliation_signoffs (company_id, report_id, signature_name, notes, statement_file_s3_key,
    statement_file_name, statement_file_sha256, statement_file_size_bytes)
  select r.company_id, p_id, trim(p_signature), nullif(trim(p_notes), ''), f.* from jsonb_to_record(p_file) f (key text, name text, sha256 text, size bigint)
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

create function app.statement_file(p_key text, p_name text, p_sha256 text, p_size bigint) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', p_key, 'name', p_name, 'sha256', lower(p_sha256), 'size', p_size)
$$;

create function public.ledgra_seal_reconciliation_report(
  p_report_id uuid, p_signature_name text, p_notes text default null, p_statement_file_s3_key text default null,
  p_statement_file_name text default null, p_statement_file_sha256 text default null, p_statement_file_size_bytes bigint default null
) returns table (report_id uuid, seal_hash text, signoff_id uuid) language plpgsql security definer set search_path = '' as $$
declare v_signoff uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_reconciliation_reports where id = p_report_id), 'banking.approve');
  v_signoff := app.seal_report(p_report_id, p_signature_name, p_notes,
    app.statement_file(p_statement_file_s3_key, p_statement_file_name, p_statement_file_sha256, p_statement_file_size_bytes));
  return query select r.id, r.seal_hash, v_signoff from public.ledgra_reconciliation_reports r where r.id = p_report_id;
end $$;
select app.offer('public.ledgra_seal_reconciliation_report(uuid, text, text, text, text, text, bigint)', 'authenticated');

-- The whole in one step: the chosen lines were seen at the bank, and their period is signed off.
create function public.ledgra_finalize_reconciliation(
  p_bank_account_id uuid, p_period_start date, p_period_end date, p_opening_balance numeric, p_closing_balance numeric,
  p_signature_name text, p_notes text default null, p_txn_ids uuid[] default '{}', p_statement_file_s3_key text default null,
  p_statement_file_name text default null, p_statement_file_sha256 text default null, p_statement_file_size_bytes bigint default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reconciliation_reports;
  v_seen int;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_accounts where id = p_bank_account_id), 'banking.approve');
  r := app.make_reconciliation_report(p_bank_account_id, p_period_start, p_period_end, p_opening_balance, p_closing_balance);
  update public.ledgra_bank_transactions set is_reconciled = true
  where id = any (p_txn_ids) and bank_account_id = p_bank_account_id and date <= p_period_end and matched_to is null
    and reconciliation_report_id is null;
  get diagnostics v_seen = row_count;
  if v_seen < cardinality(p_txn_ids) then
    raise exception 'Some of the chosen lines have changed. Look at them again.' using errcode = 'PT409', detail = 'changed';
  end if;
  perform app.seal_report(r.id, p_signature_name, p_notes,
    app.statement_file(p_statement_file_s3_key, p_statement_file_name, p_statement_file_sha256, p_statement_file_size_bytes));
  return r.id;
end $$;
select app.offer('public.ledgra_finalize_reconciliation(uuid, date, date, numeric, numeric, text, text, uuid[], text, text, text, bigint)', 'authenticated');

create function public.ledgra_reopen_reconciliation(p_report_id uuid, p_reason text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reconciliation_reports;
  v_closed text;
begin
  perform app.require_finance((select company_id from public.ledgra_reconciliation_reports where id = p_report_id), 'admin');
  perform app.lock_books(company_id) from public.ledgra_reconciliation_reports where id = p_report_id;
  select * into r from public.ledgra_reconciliation_reports where id = p_report_id for update;
  if length(coalesce(trim(p_reason), '')) < 3 then
    raise exception 'A reason of at least 3 characters is required (reopen_reason_required).' using errcode = '23514', detail = 'reopen_reason_required';
  elsif r.status <> 'signed_off' then
    raise exception 'Only signed-off reports can be reopened' using errcode = 'PT409', detail = 'status';
  end if;
  v_closed := app.closed_by_lock(r.company_id, r.period_end, '{}', true);
  if v_closed is not null then raise exception '%', v_closed using errcode = 'PT409', detail = 'period_locked'; end if;

  update public.ledgra_reconciliation_reports set status = 'draft', reopened_at = now(), reopen_reason = trim(p_reason),
    sealed_at = null, seal_hash = null where id = p_report_id;
  update public.ledgra_reconciliation_signoffs set revoked_at = now() where report_id = p_report_id and revoked_at is null;
  update public.ledgra_bank_transactions set reconciliation_report_id = null, is_reconciled = false,
    status = case status when 'reconciled' then 'posted' else status end
  where reconciliation_report_id = p_report_id;
  perform app.log_finance(r.company_id, 'reconciliation', p_report_id::text, 'reopened',
    jsonb_build_object('reason', trim(p_reason), 'from', r.period_start, 'to', r.period_end, 'seal', r.seal_hash));
end $$;
select app.offer('public.ledgra_reopen_reconciliation(uuid, text)', 'authenticated');

-- ---------------------------------------------------------------- what a seal holds

-- A posting that the bank hadn't told of when its month was sealed is in no report yet: it can still be matched,
-- seen at the bank or taken back.
create function app.is_sealed(v public.ledgra_bank_transactions) returns boolean
language sql stable security definer set search_path = '' as $$
  select case
    when v.from_books then exists (
      select from public.ledgra_reconciliation_reports where id = v.reconciliation_report_id and status = 'signed_off')
    else app.sealed_report(v.bank_account_id, v.date) is not null
  end
$$;

create or replace function app.guard_sealed_line() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_comes constant boolean := tg_op = 'INSERT'
    or tg_op = 'UPDATE' and (new.bank_account_id, new.date) is distinct from (old.bank_account_id, old.date);
begin
  if (v_comes and app.sealed_report(new.bank_account_id, new.date) is not null or tg_op <> 'INSERT' and app.is_sealed(old))
    and app.has_finance_company(coalesce(new.company_id, old.company_id))
  then
    raise exception 'This month is reconciled and sealed. Reopen its report to change it (period_locked).'
      using errcode = 'PT409', detail = 'period_locked';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.take_bank_lines_back(p_entry_id uuid, p_reversal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.ledgra_bank_transactions where journal_entry_id = p_entry_id for update;
  if exists (select from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and app.is_sealed(t)) then
    perform app.write_bank_lines(p_reversal_id, true);
    return;
  end if;
  perform app.take_difference_back(t) from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and not from_books;
  delete from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and from_books;
  update public.ledgra_bank_transactions
  set status = case when contra_account_id is null then 'uncategorized' else 'categorized' end,
    journal_entry_id = null, transfer_id = null, is_reconciled = false
  where journal_entry_id = p_entry_id;
end $$;

-- ---------------------------------------------------------------- pairs that differ by a little

-- What a bank's line and its posting differ by, within the company's tolerance, is posted with their match and
-- taken back with it.
create function app.take_difference_back(v public.ledgra_bank_transactions) returns void
language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_journal_entries;
begin
  select * into e from public.ledgra_journal_entries where id = app.entry_of(v.company_id, 'bank_txn', v.id, 'difference');
  if e.id is null then return; end if;
  perform app.reverse_entry(e.id, case when app.closed_because(e.company_id, e.date) is null then e.date end);
end $$;

create or replace function public.ledgra_match_bank_lines(p_line_id uuid, p_candidate_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  c public.ledgra_bank_transactions;
  b record;
  v_own jsonb;
  v_more numeric;
  v_rounding uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_line_id), 'banking.edit');
  v := app.take_bank_line(p_line_id);
  c := app.take_bank_line(p_candidate_id);
  perform app.require_open_line(v);
  if v.from_books or not c.from_books then
    raise exception 'A bank''s line is matched with one that the books wrote.' using errcode = '23514';
  elsif c.matched_to is not null or c.journal_entry_id is null or c.status <> 'posted' or c.is_reconciled then
    raise exception 'That posting is matched already.' using errcode = 'PT409', detail = 'matched';
  elsif (v.bank_account_id, v.txn_type) is distinct from (c.bank_account_id, c.txn_type) then
    raise exception 'Both lines have to be of the same account and direction.' using errcode = '23514';
  elsif v.amount <> c.amount then
    select a.account_id, a.currency, o.base_currency, o.settings -> 'banking' as own into b
    from public.ledgra_bank_accounts a join public.ledgra_companies o on o.id = a.company_id where a.id = v.bank_account_id;
    v_own := coalesce(b.own, '{}');
    if abs(v.amount - c.amount) > coalesce((v_own ->> 'reconciliation_tolerance_amount')::numeric, 0.05) then
      raise exception 'These amounts differ by more than the tolerance of the banking defaults.' using errcode = '23514';
    end if;
    perform app.require_finance(v.company_id, 'banking.post');
    v_rounding := app.account_by_code(v.company_id, coalesce(v_own ->> 'default_rounding_account', '8900'));
    if v_rounding is null then
      raise exception 'Choose an account for rounding in the banking defaults, where the difference goes.' using errcode = '23514';
    end if;
    v_more := app.signed_sum(v.txn_type, v.amount - c.amount);
    perform app.post_entry(v.company_id, jsonb_strip_nulls(jsonb_build_object('date', v.date, 'description', 'Difference of a matched bank line',
        'reference', v.reference, 'source_type', 'bank_txn', 'source_id', v.id, 'source_step', 'difference', 'currency', b.currency,
        'exchange_rate', case when b.currency <> b.base_currency then app.known_rate(v.company_id, b.currency, v.date) end)),
      jsonb_build_array(jsonb_build_object('account_id', b.account_id, case when v_more > 0 then 'debit' else 'credit' end, abs(v_more)),
        jsonb_build_object('account_id', v_rounding, case when v_more > 0 then 'credit' else 'debit' end, abs(v_more))));
  end if;
  update public.ledgra_bank_transactions set status = 'excluded', matched_to = v.id where id = c.id;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = c.journal_entry_id, transfer_id = c.transfer_id
  where id = v.id;
end $$;

create or replace function app.unmatch_bank_line(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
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
  perform app.take_difference_back(v);
  update public.ledgra_bank_transactions set journal_entry_id = null, transfer_id = null,
    status = case when contra_account_id is null then 'uncategorized' else 'categorized' end
  where id = p_id;
  update public.ledgra_bank_transactions set status = 'posted', matched_to = null where id = v_candidate;
end $$;

create or replace function app.take_bank_line(p_id uuid) returns public.ledgra_bank_transactions
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_bank_transactions;
begin
  perform app.lock_books(company_id) from public.ledgra_bank_transactions where id = p_id;
  select * into v from public.ledgra_bank_transactions where id = p_id for update;
  if v.id is null then raise exception 'Bank line not found' using errcode = 'PT404'; end if;
  if app.is_sealed(v) then
    raise exception 'This month is reconciled and sealed. Reopen its report to change it (period_locked).'
      using errcode = 'PT409', detail = 'period_locked';
  end if;
  return v;
end $$;

-- ---------------------------------------------------------------- what lies on the desk

-- All that someone needs to reconcile the next month of an account, in one answer: where the last seal ends,
-- the balances that statements told, the bank's lines, and the postings that no statement has told of.
create function public.ledgra_reconciliation_desk(p_bank_account_id uuid, p_until date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  d public.ledgra_reconciliation_reports;
  v_last record;
  v_start date;
  v_first date;
  v_next date;
  v_until date;
  v_told record;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.view');
  -- What was opened again comes before anything new.
  select * into d from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'draft' and reopened_at is not null order by period_start limit 1;
  select period_end, closing_balance into v_last from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and (d.id is null or period_end < d.period_start) order by period_end desc limit 1;
  v_start := coalesce(d.period_start, v_last.period_end + 1);
  select min(period_start) - 1 into v_next from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and period_start > v_start;
  select min(date) filter (where not from_books) into v_first from public.ledgra_bank_transactions
  where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null and (v_start is null or date >= v_start);
  v_first := coalesce(v_first, v_start, (select min(date) from public.ledgra_bank_transactions
    where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null), current_date);
  -- A month, unless it isn't over yet.
  v_until := least(coalesce(p_until, d.period_end,
    greatest(least((date_trunc('month', v_first) + interval '1 month')::date - 1, current_date), v_first)), v_next);
  select (select l.balance from app.told_balances(b.id) l where l.date between coalesce(v_start, v_first) and v_until
      order by l.date desc, l.uploaded_at desc, l.line_number desc limit 1) as closing,
    (select l.balance - l.amount from app.told_balances(b.id) l where l.date between coalesce(v_start, v_first) and v_until
      order by l.date, l.uploaded_at desc, l.line_number limit 1) as opening
  into v_told;
  return jsonb_build_object('sealed_until', v_last.period_end, 'start', coalesce(v_start, v_first), 'is_first', v_start is null, 'until', v_until,
    'latest', v_next, 'opening', coalesce(v_last.closing_balance, d.opening_balance, v_told.opening), 'closing', coalesce(v_told.closing, d.closing_balance),
    'reopened', d.report_number,
    'lines', (select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'bank_account_id', t.bank_account_id, 'date', t.date, 'amount', t.amount,
        'txn_type', t.txn_type, 'description', t.description, 'reference', t.reference, 'category', t.category, 'status', t.status,
        'journal_entry_id', t.journal_entry_id, 'is_reconciled', t.is_reconciled, 'transfer_id', t.transfer_id,
        'contra_account_id', t.contra_account_id, 'contact_id', t.contact_id, 'tax_rate_id', t.tax_rate_id,
        'classification_notes', t.classification_notes, 'pair', case when m.id is not null then
          jsonb_build_object('date', m.date, 'description', m.description, 'reference', m.reference) end) order by t.date, t.created_at, t.id), '[]')
      from public.ledgra_bank_transactions t left join public.ledgra_bank_transactions m on m.matched_to = t.id
      where t.bank_account_id = b.id and not t.from_books and t.reconciliation_report_id is null and t.matched_to is null
        and t.date <= v_until and (v_start is null or t.date >= v_start)),
    'postings', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'bank_account_id', bank_account_id, 'date', date, 'amount', amount,
        'txn_type', txn_type, 'description', description, 'reference', reference, 'category', category, 'status', status,
        'journal_entry_id', journal_entry_id, 'is_reconciled', is_reconciled, 'transfer_id', transfer_id) order by date, created_at, id), '[]')
      from public.ledgra_bank_transactions
      where bank_account_id = b.id and from_books and reconciliation_report_id is null and matched_to is null and status = 'posted'
        and date <= v_until + 14));
end $$;
-- The running balances of an account's statements, where the bank wrote any.
create function app.told_balances(p_bank_account_id uuid)
returns table (date date, uploaded_at timestamptz, line_number int, amount numeric, balance numeric)
language sql stable security definer set search_path = '' as $$
  select l.date, s.uploaded_at, l.line_number, l.amount, l.balance
  from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
  where s.bank_account_id = p_bank_account_id
    and exists (select from public.ledgra_bank_statement_lines o where o.statement_id = s.id and o.balance <> 0)
$$;
select app.offer('public.ledgra_reconciliation_desk(uuid, date)', 'authenticated');

-- ---------------------------------------------------------------- what a report says

create function app.require_banking(p_company_id uuid) returns void language plpgsql stable security definer set search_path = '' as $$
begin
  if auth.role() is distinct from 'service_role' then perform app.require_finance(p_company_id, 'banking.view'); end if;
end $$;

-- Everything that a report's documents tell, from its sealed rows; of a draft, from the lines seen so far.
-- Lines that stay out of the books are sealed too, but no sum counts them.
create function public.ledgra_reconciliation_model(p_report_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare r public.ledgra_reconciliation_reports;
begin
  select * into r from public.ledgra_reconciliation_reports where id = p_report_id;
  if r.id is null then return null; end if;
  perform app.require_banking(r.company_id);
  return jsonb_build_object('report', to_jsonb(r), 'intact', r.seal_hash is null or r.seal_hash = app.seal_of(r.id),
    'company', (select to_jsonb(c) from public.ledgra_companies c where id = r.company_id),
    'account', (select jsonb_build_object('account_name', account_name, 'account_number', coalesce(account_number, iban, account_number_masked), 'currency', currency)
      from public.ledgra_bank_accounts where id = r.bank_account_id),
    'signoff', (select to_jsonb(s) from public.ledgra_reconciliation_signoffs s where report_id = r.id and revoked_at is null),
    'lines', (select coalesce(jsonb_agg(jsonb_build_object('date', date, 'description', description, 'reference', reference, 'amount', amount,
        'txn_type', txn_type) order by date, id), '[]')
      from (
        select * from public.ledgra_bank_transactions where reconciliation_report_id = r.id
        union all
        select * from app.lines_to_reconcile(r.bank_account_id, r.period_start, r.period_end) where r.status = 'draft' and is_reconciled
      ) l where status <> 'excluded'));
end $$;
select app.offer('public.ledgra_reconciliation_model(uuid)', 'authenticated');

-- ---------------------------------------------------------------- archives, checked by the clock

create table public.ledgra_reconciliation_archive_verifications (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  report_id uuid not null,
  ran_by uuid references auth.users (id) on delete set null,
  ran_at timestamptz not null default clock_timestamp(),
  source text not null default 'manual',
  pdf_present boolean not null, pdf_ok boolean not null, pdf_expected text, pdf_actual text, pdf_size_bytes bigint, pdf_error text,
  xlsx_present boolean not null, xlsx_ok boolean not null, xlsx_expected text, xlsx_actual text, xlsx_size_bytes bigint, xlsx_error text,
  -- Whether the signed rows are still those that were sealed, and the bank's statement the file that was signed with them.
  seal_ok boolean not null default true,
  statement_ok boolean,
  overall_status text not null
);
select app.tie_finance_lines('public.ledgra_reconciliation_archive_verifications', 'report_id', 'ledgra_reconciliation_reports');
create index on public.ledgra_reconciliation_archive_verifications (report_id, ran_at desc);

create table public.ledgra_archive_alerts (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  report_id uuid not null,
  severity text not null default 'warning' check (severity in ('critical', 'warning')),
  status text not null default 'open' check (status in ('open', 'acknowledged', 'auto_healed', 'resolved')),
  message text not null,
  -- What was found, so that the same finding isn't told again once someone has settled it.
  finding text not null,
  -- Changed lines may be changed back or signed anew. That they were changed is for a person to settle.
  needs_person boolean not null default false,
  created_at timestamptz not null default now(),
  acknowledged_at timestamptz,
  acknowledged_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  resolved_by uuid references auth.users (id) on delete set null,
  resolution_note text,
  auto_heal_attempts int not null default 0,
  auto_heal_succeeded_at timestamptz,
  auto_heal_error text,
  auto_heal_skipped_reason text,
  escalated_at timestamptz,
  escalated_to text[]
);
select app.tie_finance_lines('public.ledgra_archive_alerts', 'report_id', 'ledgra_reconciliation_reports');
create index on public.ledgra_archive_alerts (company_id, created_at desc, id);
create unique index one_open_alert on public.ledgra_archive_alerts (report_id) where status in ('open', 'acknowledged');

-- Digests of exported files: only what the server has sealed itself passes for untouched.
create table public.ledgra_sealed_exports (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  sha256 text not null,
  row_count int not null,
  exported_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
select app.tie_finance('public.ledgra_sealed_exports');
create index on public.ledgra_sealed_exports (company_id, sha256);

select app.protect_finance(name::regclass, 'banking.view', 'banking.edit'), app.only_read(name::regclass)
from unnest('{public.ledgra_reconciliation_archive_verifications,public.ledgra_archive_alerts,public.ledgra_sealed_exports}'::text[]) name;
select app.announce('public.ledgra_archive_alerts');

create function public.ledgra_seal_is_intact(p_report_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select seal_hash is not distinct from app.seal_of(id) from public.ledgra_reconciliation_reports where id = p_report_id
$$;
select app.offer('public.ledgra_seal_is_intact(uuid)', 'service_role');

-- Keeps a check of a report and tells of what is wrong. Answers the overall status.
--
-- p_check: pdf and xlsx, each with present, ok, expected, actual, sizeBytes, error; statementOk; healed, where files
--   were made anew, and healError or healSkipped, where they couldn't be; force, where someone asked to try again.
create function public.ledgra_record_archive_check(p_report_id uuid, p_check jsonb, p_source text default 'manual', p_ran_by uuid default null)
returns text language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reconciliation_reports;
  a public.ledgra_archive_alerts;
  pdf record;
  xlsx record;
  v_intact boolean;
  v_statement constant boolean := (p_check ->> 'statementOk')::boolean;
  v_healed constant boolean := coalesce((p_check ->> 'healed')::boolean, false);
  v_faults text[];
  v_finding text;
  v_status text;
  v_message text;
begin
  select * into r from public.ledgra_reconciliation_reports where id = p_report_id for update;
  if r.id is null or r.status <> 'signed_off' then return 'ok'; end if;
  select * into pdf from jsonb_to_record(p_check -> 'pdf') x (present boolean, ok boolean, expected text, actual text, "sizeBytes" bigint, error text);
  select * into xlsx from jsonb_to_record(p_check -> 'xlsx') x (present boolean, ok boolean, expected text, actual text, "sizeBytes" bigint, error text);
  v_intact := r.seal_hash is not distinct from app.seal_of(r.id);
  v_status := case when not v_intact or v_statement = false or pdf.present and not pdf.ok or xlsx.present and not xlsx.ok then 'mismatch'
    when not pdf.present or not xlsx.present then 'missing' else 'ok' end;
  insert into public.ledgra_reconciliation_archive_verifications (company_id, report_id, ran_by, source, pdf_present, pdf_ok, pdf_expected, pdf_actual,
    pdf_size_bytes, pdf_error, xlsx_present, xlsx_ok, xlsx_expected, xlsx_actual, xlsx_size_bytes, xlsx_error, seal_ok, statement_ok, overall_status)
  values (r.company_id, r.id, p_ran_by, p_source, pdf.present, pdf.ok, pdf.expected, pdf.actual, pdf."sizeBytes", pdf.error,
    xlsx.present, xlsx.ok, xlsx.expected, xlsx.actual, xlsx."sizeBytes", xlsx.error, v_intact, v_statement, v_status);

  v_faults := array_remove(array[
    case when not v_intact then 'its signed lines or figures were changed' end,
    case when v_statement = false then 'the bank''s statement signed with it was changed or is gone' end,
    case when pdf.present and pdf.actual is not null and not pdf.ok then 'the archived PDF was changed' end,
    case when xlsx.present and xlsx.actual is not null and not xlsx.ok then 'the archived workbook was changed' end,
    case when pdf.present and pdf.actual is null then 'the archived PDF can''t be read' end,
    case when xlsx.present and xlsx.actual is null then 'the archived workbook can''t be read' end,
    -- A first archive that is made in the same step is no news.
    case when not v_healed and (not pdf.present or not xlsx.present) then 'its archive is incomplete' end], null);
  select * into a from public.ledgra_archive_alerts where report_id = r.id and status in ('open', 'acknowledged') for update;
  if cardinality(v_faults) = 0 then
    update public.ledgra_archive_alerts set status = 'auto_healed', auto_heal_succeeded_at = now() where id = a.id and not needs_person;
    return v_status;
  end if;
  v_finding := md5(concat_ws('|', r.seal_hash, app.seal_of(r.id), pdf.actual, xlsx.actual, v_faults::text));
  v_message := format('%s, %s to %s: %s.', coalesce(r.report_number, 'Reconciliation'), r.period_start, r.period_end, array_to_string(v_faults, ', '));
  if a.id is null then
    if exists (select from public.ledgra_archive_alerts where report_id = r.id and status = 'resolved' and finding = v_finding and not v_healed) then
      return v_status;
    end if;
    insert into public.ledgra_archive_alerts (company_id, report_id, severity, message, finding)
    values (r.company_id, r.id, case when v_status = 'mismatch' then 'critical' else 'warning' end, v_message, v_finding) returning * into a;
    perform app.tell_finance(r.company_id, 'reconciliation.drift', jsonb_build_object('id', a.id, 'report_id', r.id, 'text', v_message));
    -- What was tampered with is told to the admins at once, the rest when nobody has seen to it.
    perform public.schedule_work('fiscora-archive-alert', jsonb_build_object('alert_id', a.id),
      now() + case a.severity when 'critical' then interval '0' else interval '4 hours' end, a.id::text);
  end if;
  update public.ledgra_archive_alerts set message = case when needs_person and v_intact then message else v_message end, finding = v_finding,
    severity = case when v_status = 'mismatch' then 'critical' else severity end,
    auto_heal_attempts = case when p_check ? 'force' then 0 else auto_heal_attempts end + case when v_healed or p_check ? 'healError' then 1 else 0 end,
    auto_heal_error = p_check ->> 'healError', auto_heal_skipped_reason = p_check ->> 'healSkipped',
    auto_heal_succeeded_at = case when v_healed then now() else auto_heal_succeeded_at end,
    -- New files don't make changed lines right again.
    needs_person = needs_person or not v_intact or v_statement is not distinct from false,
    status = case when v_healed and v_intact and v_statement is distinct from false and not needs_person then 'auto_healed' else status end
  where id = a.id;
  return v_status;
end $$;
select app.offer('public.ledgra_record_archive_check(uuid, jsonb, text, uuid)', 'service_role');

-- The people who are told when something was tampered with.
create function public.ledgra_admin_addresses(p_company_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct u.email::text), '{}') from public.ledgra_companies c
  join public.workspace_members w on w.workspace_id = c.workspace_id
  left join public.ledgra_members m on m.company_id = c.id and m.user_id = w.user_id
  join auth.users u on u.id = w.user_id
  where c.id = p_company_id and (app.role_rank(w.role) >= 3 or m.role = 'ledgra_admin') and u.email is not null
$$;
select app.offer('public.ledgra_admin_addresses(uuid)', 'service_role');

-- Someone has seen alerts, or says how one was settled. Those that others have moved on meanwhile stay as
-- they are. Answers how many changed.
create function public.ledgra_handle_archive_alerts(
  p_company_id uuid, p_alert_ids uuid[], p_action text, p_note text default null, p_selected int default null
) returns integer language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform app.require_finance(p_company_id, 'banking.edit');
  if p_action = 'resolve' then
    if length(coalesce(trim(p_note), '')) < 3 then
      raise exception 'Say in a few words how it was settled.' using errcode = '23514', detail = 'resolution_note_required';
    end if;
    with changed as (
      update public.ledgra_archive_alerts set status = 'resolved', resolved_at = now(), resolved_by = auth.uid(), resolution_note = trim(p_note)
      where company_id = p_company_id and id = any (p_alert_ids) and status <> 'resolved' returning id
    ) select coalesce(array_agg(id), '{}') into v_ids from changed;
    perform app.log_finance(p_company_id, 'archive_alert', id::text, 'archive_alert.resolve', jsonb_build_object('resolution_note', trim(p_note)))
    from unnest(v_ids) id;
    return cardinality(v_ids);
  end if;
  with changed as (
    update public.ledgra_archive_alerts set status = 'acknowledged', acknowledged_at = now(), acknowledged_by = auth.uid()
    where company_id = p_company_id and id = any (p_alert_ids)
      and (status = 'open' or p_selected is null and status = 'auto_healed'
        and not exists (select from public.ledgra_archive_alerts o where o.report_id = ledgra_archive_alerts.report_id and o.status in ('open', 'acknowledged')))
    returning id
  ) select coalesce(array_agg(id), '{}') into v_ids from changed;
  if p_selected is null then
    perform app.log_finance(p_company_id, 'archive_alert', id::text, 'archive_alert.acknowledge') from unnest(v_ids) id;
  elsif cardinality(v_ids) > 0 then
    perform app.log_finance(p_company_id, 'archive_alert', null, 'archive_alert.bulk_acknowledge', jsonb_build_object('alert_ids', v_ids,
      'acknowledged_count', cardinality(v_ids), 'skipped_count', p_selected - cardinality(v_ids), 'selected_count', p_selected));
  end if;
  return cardinality(v_ids);
end $$;
select app.offer('public.ledgra_handle_archive_alerts(uuid, uuid[], text, text, int)', 'authenticated');

alter function public.ledgra_still_waits(text, uuid) rename to still_waits_elsewhere;
alter function public.still_waits_elsewhere(text, uuid) set schema app;
create function public.ledgra_still_waits(p_event text, p_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select case p_event
    when 'reconciliation.drift' then exists (select from public.ledgra_archive_alerts where id = p_id and status = 'open')
    -- Where no rule names who agrees to an expense, the expense itself waits.
    when 'approval.requested' then app.still_waits_elsewhere(p_event, p_id) or exists (
      select from public.ledgra_expenses where id = p_id and status = 'pending' and submitted_at is not null)
    else app.still_waits_elsewhere(p_event, p_id) end
$$;
select app.offer('public.ledgra_still_waits(text, uuid)', 'service_role');

-- The day's check of all that a company has sealed; each one plans the next.
create function app.plan_archive_sweep(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('fiscora-reconciliation-sweep', jsonb_build_object('company_id', p_company_id, 'lane', p_company_id),
    current_date + 1 + time '03:00', p_company_id || ' ' || (current_date + 1))
  where exists (select from public.ledgra_reconciliation_reports where company_id = p_company_id and status = 'signed_off')
$$;
create function public.ledgra_begin_archive_sweep(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.plan_archive_sweep(p_company_id);
  select public.schedule_work('fiscora-reconciliation-archive', jsonb_build_object('report_id', id, 'lane', company_id), now(), id || ' ' || current_date)
  from public.ledgra_reconciliation_reports where company_id = p_company_id and status = 'signed_off';
$$;
select app.offer('public.ledgra_begin_archive_sweep(uuid)', 'service_role');

create function app.follow_seal() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-reconciliation-archive', jsonb_build_object('report_id', new.id, 'lane', new.company_id),
    now() + interval '1 minute', new.id || ' ' || new.seal_hash);
  perform app.plan_archive_sweep(new.company_id);
  perform app.tell_finance(new.company_id, 'reconciliation.completed', jsonb_build_object('id', new.id, 'number', new.report_number,
    'text', format('%s was reconciled from %s to %s.', (select account_name from public.ledgra_bank_accounts where id = new.bank_account_id),
      new.period_start, new.period_end)));
  return null;
end $$;
create trigger follow_seal after update of status on public.ledgra_reconciliation_reports
  for each row when (new.status = 'signed_off' and old.status <> 'signed_off') execute function app.follow_seal();

-- ---------------------------------------------------------------- files

-- The archives are the server's to write. A bank's statement can't be replaced once someone has signed with it.
alter function app.may_use_entry_files(text[], boolean) rename to may_use_journal_files;
create function app.may_use_entry_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_journal_files(p_paths, p_write) and not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts) p
    where parts[2] = 'fiscora' and not case parts[3]
      when 'reconciliations' then not p_write and exists (
        select from public.ledgra_reconciliation_reports r join public.ledgra_companies c on c.id = r.company_id
        where r.id::text = parts[4] and c.workspace_id::text = parts[1] and c.id = any (app.my_finance_companies('banking.view')))
      when 'bank-statements' then exists (
        select from public.ledgra_companies c
        where c.id::text = parts[4] and c.workspace_id::text = parts[1]
          and c.id = any (app.my_finance_companies(case when p_write then 'banking.edit' else 'banking.view' end)))
        and not (p_write and exists (select from public.ledgra_reconciliation_signoffs where statement_file_s3_key = path))
      else true end)
$$;
