-- ---------------------------------------------------------------- revaluing what the bank has signed

-- Whether an entry, or what it takes back, gives an account another value and moves none of its money.
create function app.only_revalues(p_entry public.ledgra_journal_entries) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(p_entry.source_type = 'fx_revaluation' or p_entry.source_type = 'reversal' and exists (
    select from public.ledgra_journal_entries where id = p_entry.source_id and source_type = 'fx_revaluation'), false)
$$;

-- A foreign account is reconciled first and revalued then: its seal covers what the bank holds, not what that
-- is worth.
create or replace function app.guard_journal_entry() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_base text;
  v_fault text;
  v_changing text[] := '{attachments,is_reconciled,reversal_id,updated_at}';
begin
  if tg_op = 'DELETE' then
    if not app.has_finance_company(old.company_id) then return old; end if;
    if old.is_posted or old.is_reconciled then
      raise exception 'Posted or reconciled entries cannot be deleted — create a reversing entry instead.'
        using errcode = '23514';
    end if;
    perform app.log_finance(old.company_id, 'journal_entry', old.id::text, 'deleted',
      jsonb_build_object('date', old.date, 'description', old.description));
    return old;
  elsif tg_op = 'INSERT' then
    if new.is_posted then
      raise exception 'An entry is posted after its lines are written.' using errcode = '23514';
    end if;
    return new;
  elsif old.is_posted then
    -- The name goes when its account does.
    if new.created_by is null then v_changing := v_changing || 'created_by'::text; end if;
    if to_jsonb(new) - v_changing <> to_jsonb(old) - v_changing
      or old.reversal_id is not null and new.reversal_id is distinct from old.reversal_id
      or new.reversal_id is distinct from old.reversal_id and not exists (
        select from public.ledgra_journal_entries
        where id = new.reversal_id and source_type = 'reversal' and source_id = new.id and is_posted)
    then
      raise exception 'A posted entry stays as it is. Reverse it instead.' using errcode = '23514';
    end if;
    return new;
  elsif not new.is_posted then
    return new;
  end if;

  perform app.lock_books(new.company_id);
  select base_currency into v_base from public.ledgra_companies where id = new.company_id;
  if new.workflow_status not in ('draft', 'review') then
    v_fault := format('Cannot post a journal entry that is already "%s".', new.workflow_status);
  elsif new.currency <> v_base and new.exchange_rate is null then
    v_fault := format('Foreign-currency entry (%s) needs a valid exchange rate to %s.', new.currency, v_base);
  else
    v_fault := app.fault_in_lines(new, v_base);
  end if;
  if v_fault is not null then raise exception '%', v_fault using errcode = '23514'; end if;

  v_fault := app.closed_because(new.company_id, new.date, (
    select array_agg(distinct account_id) from public.ledgra_journal_lines
    where journal_entry_id = new.id and not app.only_revalues(new)
  ), new.overrides_lock);
  if v_fault is not null then raise exception '%', v_fault using errcode = 'PT409', detail = 'period_locked'; end if;
  new.overrides_lock := exists (select from public.ledgra_active_period_lock(new.company_id, new.date));

  new.entry_number := coalesce(new.entry_number, app.next_number(new.company_id, 'journal', 'JE'));
  new.posted_at := now();
  insert into public.ledgra_monthly_sums as sums
    (company_id, account_id, month, class_id, cost_center_id, location_id, project_id, debit, credit)
  select new.company_id, account_id, date_trunc('month', new.date), class_id, cost_center_id, location_id, project_id,
    sum(base_debit), sum(base_credit)
  from public.ledgra_journal_lines where journal_entry_id = new.id
  group by account_id, class_id, cost_center_id, location_id, project_id
  on conflict (company_id, month, account_id, class_id, cost_center_id, location_id, project_id)
    do update set debit = sums.debit + excluded.debit, credit = sums.credit + excluded.credit;
  perform app.log_finance(new.company_id, 'journal_entry', new.id::text,
    case when new.overrides_lock then 'posted_in_closed_period' else 'posted' end,
    jsonb_build_object('number', new.entry_number, 'date', new.date, 'description', new.description));
  return new;
end $$;
