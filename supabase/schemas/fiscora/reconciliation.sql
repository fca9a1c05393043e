-- The sealed report that covers a day of a bank account.
create or replace function app.sealed_report(p_bank_account_id uuid, p_date date) returns uuid
language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_reconciliation_reports
  where bank_account_id = p_bank_account_id and status = 'signed_off' and p_date between period_start and period_end limit 1
$$;

-- A draft's figures, from the lines as they are.
create or replace function app.sum_up_report(p_id uuid) returns public.ledgra_reconciliation_reports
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

create or replace function app.make_reconciliation_report(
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

create or replace function public.ledgra_create_reconciliation_report(
  p_bank_account_id uuid, p_period_start date, p_period_end date, p_opening_balance numeric default 0, p_closing_balance numeric default 0
) returns setof public.ledgra_reconciliation_reports language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance((select company_id from public.ledgra_bank_accounts where id = p_bank_account_id), 'banking.edit');
  return next app.make_reconciliation_report(p_bank_account_id, p_period_start, p_period_end, p_opening_balance, p_closing_balance);
end $$;
select app.offer('public.ledgra_create_reconciliation_report(uuid,date,date,numeric,numeric)', 'authenticated');

-- Signs a draft off and seals it, if all its lines are in the books or left out of them, all were seen at the
-- bank, and they lead from the statement's opening to its closing balance.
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

create or replace function public.ledgra_seal_reconciliation_report(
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
select app.offer('public.ledgra_seal_reconciliation_report(uuid,text,text,text,text,text,bigint)', 'authenticated');

create or replace function public.ledgra_reopen_reconciliation(p_report_id uuid, p_reason text) returns void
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
select app.offer('public.ledgra_reopen_reconciliation(uuid,text)', 'authenticated');

-- The running balances of an account's statements, where the bank wrote any.
create or replace function app.told_balances(p_bank_account_id uuid)
returns table (date date, uploaded_at timestamptz, line_number int, amount numeric, balance numeric)
language sql stable security definer set search_path = '' as $$
  -- Many banks tell it once a day: the lines between follow from their amounts.
  with lines as (
    select l.statement_id, l.date, s.uploaded_at, l.line_number, l.amount, l.balance, sum(l.amount) over w as moved, count(l.balance) over w as told
    from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
    where s.bank_account_id = p_bank_account_id
    window w as (partition by s.id order by l.line_number, l.id)
  ), starts as (select statement_id, told, balance - moved as start from lines where balance is not null)
  select l.date, l.uploaded_at, l.line_number, l.amount, s.start + l.moved
  from lines l join starts s on s.statement_id = l.statement_id and s.told = greatest(l.told, 1)
$$;

-- Everything that a report's documents tell, from its sealed rows; of a draft, from the lines seen so far.
-- Lines that stay out of the books are sealed too, but no sum counts them.
create or replace function public.ledgra_reconciliation_model(p_report_id uuid) returns jsonb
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

create or replace function public.ledgra_seal_is_intact(p_report_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select seal_hash is not distinct from app.seal_of(id) from public.ledgra_reconciliation_reports where id = p_report_id
$$;
select app.offer('public.ledgra_seal_is_intact(uuid)', 'service_role');

-- Keeps a check of a report and tells of what is wrong. Answers the overall status.
--
-- p_check: pdf and xlsx, each with present, ok, expected, actual, sizeBytes, error; statementOk; healed, where files
--   were made anew, and healError or healSkipped, where they couldn't be; force, where someone asked to try again.
create or replace function public.ledgra_record_archive_check(p_report_id uuid, p_check jsonb, p_source text default 'manual', p_ran_by uuid default null)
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
select app.offer('public.ledgra_record_archive_check(uuid,jsonb,text,uuid)', 'service_role');

-- Someone has seen alerts, or says how one was settled. Those that others have moved on meanwhile stay as
-- they are. Answers how many changed.
create or replace function public.ledgra_handle_archive_alerts(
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
select app.offer('public.ledgra_handle_archive_alerts(uuid,uuid[],text,text,integer)', 'authenticated');

-- The day's check of all that a company has sealed.
create or replace function app.plan_archive_sweep(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('fiscora-reconciliation-sweep', jsonb_build_object('company_id', p_company_id, 'lane', p_company_id),
    current_date + 1 + time '03:00', p_company_id || ' ' || (current_date + 1))
  where exists (select from public.ledgra_reconciliation_reports where company_id = p_company_id and status = 'signed_off')
$$;

create or replace function public.ledgra_begin_archive_sweep(p_company_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('fiscora-reconciliation-archive', jsonb_build_object('report_id', id, 'lane', company_id), now(), id || ' ' || current_date)
  from public.ledgra_reconciliation_reports where company_id = p_company_id and status = 'signed_off';
$$;
select app.offer('public.ledgra_begin_archive_sweep(uuid)', 'service_role');

create or replace function app.follow_seal() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-reconciliation-archive', jsonb_build_object('report_id', new.id, 'lane', new.company_id),
    now() + interval '1 minute', new.id || ' ' || new.seal_hash);
  perform app.plan_archive_sweep(new.company_id);
  perform app.tell_finance(new.company_id, 'reconciliation.completed', jsonb_build_object('id', new.id, 'number', new.report_number,
    'text', format('%s was reconciled from %s to %s.', (select account_name from public.ledgra_bank_accounts where id = new.bank_account_id),
      new.period_start, new.period_end)));
  return null;
end $$;

-- An archive that was only incomplete and then turns out to be tampered with is told of again, and at once.
create or replace function app.tell_of_worse_alert() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.escalated_at := null;
  new.escalated_to := null;
  perform public.schedule_work('fiscora-archive-alert', jsonb_build_object('alert_id', new.id), now(), new.id || ' critical');
  return new;
end $$;

-- The sealed months that weren't what was signed when they were last looked at. Settling their alert tells why, but
-- doesn't make them right again; signing them anew does.
create or replace function public.ledgra_changed_reconciliations(p_company_id uuid) returns setof uuid
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'banking.view');
  return query select r.id from public.ledgra_reconciliation_reports r
  cross join lateral (
    select seal_ok, statement_ok from public.ledgra_reconciliation_archive_verifications
    where report_id = r.id and ran_at > r.sealed_at order by ran_at desc limit 1) last_check
  where r.company_id = p_company_id and r.status = 'signed_off' and not (last_check.seal_ok and last_check.statement_ok is distinct from false);
end $$;
select app.offer('public.ledgra_changed_reconciliations(uuid)', 'authenticated');

-- No statement tells of days to come, and a seal over them would refuse all that the bank does until an admin
-- opens it. Where the day has begun already it may be tomorrow here.
create or replace function app.guard_seal() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.period_end > (now() at time zone 'utc')::date + 1 then
    raise exception 'This period isn''t over yet. Sign off what the bank''s statement tells of, up to today.' using errcode = '23514';
  end if;
  return new;
end $$;

-- The server reads the signed statement when it checks a seal, and nobody may write that file again: it is one of
-- the company's own, and known by its digest.
create or replace function app.guard_signed_statement() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_folder constant text := (select workspace_id || '/fiscora/bank-statements/' || id || '/' from public.ledgra_companies where id = new.company_id);
begin
  if not starts_with(new.statement_file_s3_key, v_folder) or new.statement_file_s3_key ~ '(^|/)\.{0,2}(/|$)' then
    raise exception 'The signed statement has to be one of this company''s files. Upload it again.' using errcode = '23514';
  elsif coalesce(new.statement_file_sha256, '') !~ '^[0-9a-f]{64}$' then
    raise exception 'The signed statement came without its SHA-256 digest. Upload it again.' using errcode = '23514';
  end if;
  return new;
end $$;

-- The digest of a sealed report: its figures, its lines and who signed. Any later change to one of them shows.
-- Figures that don't follow from the lines, or that came after the seal, are part of it themselves.
create or replace function app.seal_of(p_report_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select case
    when r.sealed_at is null or r.sealed_at = s.signed_off_at and r.difference = r.closing_balance - r.ledger_balance
      and r.ledger_balance = r.opening_balance + (
        select coalesce(sum(app.signed_sum(t.txn_type, t.amount)), 0) from public.ledgra_bank_transactions t
        where t.reconciliation_report_id = r.id and t.status <> 'excluded')
    then d.digest
    else encode(sha256(convert_to(concat_ws('|', d.digest, r.ledger_balance, r.difference, r.sealed_at, s.signed_off_at), 'utf8')), 'hex')
  end
  from public.ledgra_reconciliation_reports r
  left join public.ledgra_reconciliation_signoffs s on s.report_id = r.id and s.revoked_at is null
  cross join lateral (
    select encode(sha256(convert_to(jsonb_build_object(
      'report', jsonb_build_array(r.id, r.bank_account_id, r.period_start, r.period_end, trim_scale(r.opening_balance),
        trim_scale(r.closing_balance), r.report_number),
      'signed', case when s.id is not null then jsonb_build_array(s.id, s.signature_name, s.notes, s.statement_file_sha256) end,
      'lines', (select jsonb_agg(jsonb_build_array(t.id, t.date, trim_scale(t.amount), t.txn_type, t.description, t.reference, t.status,
          t.journal_entry_id) order by t.date, t.id)
        from public.ledgra_bank_transactions t where t.reconciliation_report_id = r.id))::text, 'utf8')), 'hex') as digest
  ) d
  where r.id = p_report_id
$$;

-- reconciliations/<report>/… is the archive of a sealed report, which only the backend writes.
create or replace function app.may_use_reconciliation_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not p_write and not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_reconciliation_reports r join public.ledgra_companies c on c.id = r.company_id
      where r.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and c.id = any (app.my_finance_companies('banking.view'))))
$$;

-- bank-statements/<company>/… stays as it is once someone has signed with it.
create or replace function app.may_use_statement_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_companies c
      where c.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and c.id = any (app.my_finance_companies(case when p_write then 'banking.edit' else 'banking.view' end)))
      or p_write and exists (select from public.ledgra_reconciliation_signoffs where statement_file_s3_key = path))
$$;
