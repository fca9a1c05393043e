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
  insert into public.ledgra_reconciliation_reports (company_id, bank_account_id, period_start, period_end, opening_balance, closing_balance)
  values (v_company, p_bank_account_id, p_start, p_end, coalesce(p_opening, 0), coalesce(p_closing, 0)) returning id into v_id;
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
  update public.ledgra_reconciliation_reports set status = 'signed_off', sealed_at = now(), seal_hash = app.seal_of(p_id) where id = p_id;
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
  delete from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and from_books;
  update public.ledgra_bank_transactions
  set status = case when contra_account_id is null then 'uncategorized' else 'categorized' end,
    journal_entry_id = null, transfer_id = null, is_reconciled = false
  where journal_entry_id = p_entry_id;
end $$;
