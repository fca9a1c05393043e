create or replace function public.sharewick_write_plan(p_company_id uuid, p_user_id uuid, p_plan jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_part text[];
begin
  -- The entries carry the person who made the change, not the server that writes them.
  perform set_config('request.jwt.claims', jsonb_build_object('sub', p_user_id, 'role', 'authenticated')::text, true);
  -- In this order, since later rows point to earlier ones.
  foreach v_part slice 1 in array array[
    ['shareClasses', 'share_classes'], ['shareholders', 'shareholders'], ['rounds', 'funding_rounds'],
    ['safes', 'safes'], ['warrants', 'warrants'], ['grants', 'option_grants'], ['transactions', 'transactions'],
    ['closings', 'round_closings'], ['conversionRequests', 'safe_conversion_requests'],
    ['exerciseRequests', 'exercise_requests'], ['notifications', 'notifications']
  ] loop
    perform app.write_rows(('public.sharewick_' || v_part[2])::regclass, p_company_id, p_plan -> v_part[1]);
  end loop;
  if p_plan ? 'snapshot' then
    perform app.write_rows('public.sharewick_snapshots', p_company_id, jsonb_build_array(p_plan -> 'snapshot'));
  end if;
end $$;
select app.offer('public.sharewick_write_plan(uuid,uuid,jsonb)', 'service_role');

-- The company's settings say how many automatic snapshots it keeps. A new one makes the oldest of them
-- go; those that people took stay.
create or replace function app.keep_latest_snapshots() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_wanted constant jsonb := (
    select coalesce(settings -> 'snapshots' -> 'maxRetention', settings -> 'snapshots' -> 'retention')
    from public.sharewick_settings where company_id = new.company_id);
  v_most constant int := case jsonb_typeof(v_wanted)
    when 'number' then least(greatest(round(v_wanted::numeric), 1), 1000)
    else (app.setting_defaults() #>> '{sharewick,snapshots,maxRetention}')::int end;
begin
  delete from public.sharewick_snapshots where id in (
    select id from public.sharewick_snapshots
    where company_id = new.company_id and trigger_type <> 'manual'
    order by created_at desc, (id = new.id) desc, id offset v_most);
  return null;
end $$;

-- What takes an entry back stands on that entry's day, also where it comes from an older copy of the ledger.
create or replace function app.date_reversal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.created_at := coalesce((select created_at from public.sharewick_transactions
    where id = new.reversed_transaction_id and company_id = new.company_id), new.created_at);
  return new;
end $$;

-- An entry is taken back together with its shares, or with all else that a backup holds. By an entry alone, options
-- that became shares could be exercised once more.
create or replace function app.guard_reversal() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if not new.company_id = any (app.my_managed_companies()) and exists (
    select from public.sharewick_transactions where id = new.reversed_transaction_id and updated_at < now()
  ) then
    raise exception 'Reverse this entry in the ledger, so that its shares go back too.' using errcode = '42501';
  end if;
  return new;
end $$;

-- What shares were issued for stays as it was, until they are taken back: without it nobody could do that any more, a SAFE or
-- a round could issue them again, and exercised options would be free in the pool.
create or replace function app.keep_source_of_shares() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its records along.
  if exists (select from public.sharewick_companies where id = old.company_id) and exists (
    select from public.sharewick_transactions t
    where t.company_id = old.company_id and old.id in (t.instrument_id, t.round_id) and t.reversed_transaction_id is null
      and t.shares > (select coalesce(sum(shares), 0) from public.sharewick_transactions where reversed_transaction_id = t.id)
  ) then
    raise exception 'The ledger has shares that came from this (%). Take them back first.', to_jsonb(old) ->> tg_argv[0]
      using errcode = '23503';
  end if;
  return coalesce(new, old);
end $$;
