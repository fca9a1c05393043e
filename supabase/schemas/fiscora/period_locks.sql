create or replace function app.guard_period_lock() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    -- Postings under way end first, and later ones find the period closed.
    perform app.lock_books(new.company_id);
    if new.lock_through_date > (now() at time zone 'utc')::date then
      raise exception 'Lock-through date cannot be in the future.' using errcode = '23514';
    end if;
    perform app.log_finance(new.company_id, 'period_lock', new.id::text, 'locked',
      jsonb_build_object('through', new.lock_through_date, 'reason', new.reason));
  elsif old.is_active and not new.is_active then
    new.unlocked_at := now();
    new.unlocked_by := auth.uid();
    perform app.log_finance(new.company_id, 'period_lock', new.id::text, 'unlocked',
      jsonb_build_object('through', new.lock_through_date));
  elsif new.is_active and not old.is_active or new.lock_through_date <> old.lock_through_date then
    raise exception 'Close the period with a new lock.' using errcode = '23514';
  end if;
  return new;
end $$;

-- The active lock that covers a day.
create or replace function public.ledgra_active_period_lock(p_company_id uuid, p_date date) returns setof public.ledgra_period_locks
language sql stable set search_path = '' as $$
  select * from public.ledgra_period_locks
  where company_id = p_company_id and is_active and lock_through_date >= p_date
$$;
select app.offer('public.ledgra_active_period_lock(uuid,date)', 'authenticated');

-- The one place that says whether a day is open for postings on some accounts: null, or why it isn't.
create or replace function app.closed_by_lock(
  p_company_id uuid, p_date date, p_account_ids uuid[] default '{}', p_overrides_lock boolean default false
) returns text language plpgsql stable security definer set search_path = '' as $$
declare v_lock public.ledgra_period_locks;
begin
  select * into v_lock from public.ledgra_active_period_lock(p_company_id, p_date);
  if v_lock.id is not null and not (p_overrides_lock and public.ledgra_may_override_lock(p_company_id)) then
    return format('The books are closed through %s (period_locked).', v_lock.lock_through_date);
  end if;
  return null;
end $$;

create or replace function app.tell_of_closing() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'period.closing', jsonb_build_object(
    'through', new.lock_through_date, 'text', format('The books were closed through %s.', new.lock_through_date)));
  return null;
end $$;

create or replace function app.closed_because(
  p_company_id uuid, p_date date, p_account_ids uuid[] default '{}', p_overrides_lock boolean default false
) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(app.closed_by_lock(p_company_id, p_date, p_account_ids, p_overrides_lock), (
    select format('%s is reconciled and sealed from %s to %s (period_locked).', b.account_name, r.period_start, r.period_end)
    from public.ledgra_bank_accounts b
    join public.ledgra_reconciliation_reports r on r.id = app.sealed_report(b.id, p_date)
    where b.company_id = p_company_id and b.account_id = any (p_account_ids) limit 1))
$$;
