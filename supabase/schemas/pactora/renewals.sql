-- How contracts go on, and end.

-- How urgent a contract's renewal is on a day. src/apps/pactora/renewals/renewalUrgency.ts says the same.
create or replace function app.renewal_urgency(p_end date, p_auto_renew boolean, p_notice date, p_today date) returns text
language sql immutable set search_path = '' as $$
  select case
    when p_end is null then 'no_date'
    when p_auto_renew then 'auto_renew'
    when p_end < p_today then 'expired'
    when p_notice < p_today then 'notice_overdue'
    when p_end - p_today <= 14 then 'critical'
    when p_end - p_today <= 30 then 'urgent'
    when p_end - p_today <= 90 then 'upcoming'
    else 'planned' end
$$;

-- Contracts that run or are about to, soonest end first: those of one urgency, those about which something can still be done
-- ("running"), or all.
create or replace function public.contract_renewals(p_workspace_id uuid, p_urgency text default null, p_from int default 0)
returns setof public.pactora_contracts language sql stable set search_path = '' as $$
  select c.* from public.pactora_contracts c cross join (select app.workspace_day(p_workspace_id) as today) t
  where workspace_id = p_workspace_id and archived_at is null and status <> all ('{cancelled,terminated}')
    and (p_urgency is null or case p_urgency when 'running' then status <> 'expired' and coalesce(expiration_date >= today, true)
        or auto_renew and status in ('active', 'renewed')
      else app.renewal_urgency(expiration_date, auto_renew, renewal_notice_date, today) = p_urgency end)
  order by expiration_date nulls last, id limit 200 offset p_from
$$;
select app.offer('public.contract_renewals(uuid,text,integer)', 'authenticated');

-- How many of each urgency there are and what they are worth, in the workspace's currency; what has no rate is named, and left out.
create or replace function public.contract_renewal_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with base as (select app.workspace_day(p_workspace_id) as today, app.dealwright_currency(p_workspace_id) as base_currency),
  groups as (
    select app.renewal_urgency(expiration_date, auto_renew, renewal_notice_date, today) as urgency, currency, count(*) as n, sum(value) as value
    from public.pactora_contracts, base
    where workspace_id = p_workspace_id and archived_at is null and status <> all ('{cancelled,terminated}') group by 1, 2
  ), rates as (
    select currency, app.dealwright_rate(p_workspace_id, currency, base_currency, today) as rate from (select distinct currency from groups) c, base
  )
  select jsonb_build_object('currency', (select base_currency from base),
    'counts', coalesce((select jsonb_object_agg(urgency, n) from (select urgency, sum(n) as n from groups group by 1) g), '{}'),
    'total_value', coalesce(sum(value * rate), 0),
    'at_risk_value', coalesce(sum(value * rate) filter (where urgency in ('expired', 'notice_overdue', 'critical')), 0),
    'without_rate', coalesce(jsonb_agg(distinct currency) filter (where rate is null and value > 0), '[]'))
  from groups join rates using (currency)
$$;
select app.offer('public.contract_renewal_figures(uuid)', 'authenticated');

-- The last day for notice once a contract has another end. One that was agreed on as a day, such as the last of November, stays
-- that day of its month where the term moves by whole months. src/apps/pactora/renewals/nextNotice.ts says the same.
create or replace function app.next_notice(p_contract public.pactora_contracts, p_end date) returns date language sql immutable set search_path = '' as $$
  select case
    when ends is null then coalesce(notice, p_end - p_contract.notice_period_days)
    when notice is null or ends - notice = p_contract.notice_period_days then p_end - p_contract.notice_period_days
    when p_end is null then notice
    when ends + 1 + months = p_end + 1 then (notice + 1 + months)::date - 1
    else p_end - (ends - notice) end
  from (select p_contract.renewal_notice_date as notice, p_contract.expiration_date as ends, make_interval(months => (
    12 * (extract(year from p_end + 1) - extract(year from p_contract.expiration_date + 1))
    + extract(month from p_end + 1) - extract(month from p_contract.expiration_date + 1))::int) as months) m
$$;

-- A contract goes on to a later day, and the last day for notice moves along. It counts as renewed until the term that runs now
-- is over.
create or replace function app.pactora_renew(p_contract public.pactora_contracts, p_end date) returns void
language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set expiration_date = p_end, renewal_notice_date = app.next_notice(c, p_end), former_end = running.last_day,
    status = case when running.last_day >= app.workspace_day(c.workspace_id) then 'renewed' else 'active' end
  from (select coalesce(case p_contract.status when 'renewed' then p_contract.former_end end, p_contract.expiration_date) as last_day) running
  where id = p_contract.id
$$;

create or replace function public.renew_contract(p_contract_id uuid, p_end date) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.pactora_contracts;
begin
  if not p_contract_id = any (app.open_contracts(array[p_contract_id], true)) then
    raise exception 'You can''t change this contract, or it no longer exists.' using errcode = '42501';
  end if;
  select * into v from public.pactora_contracts where id = p_contract_id for no key update;
  if v.status <> all ('{signed,active,renewed,expired}') then
    raise exception 'Only a contract that was signed can be renewed.' using errcode = 'PT409', detail = 'status';
  elsif p_end is null or p_end <= v.expiration_date or p_end < app.workspace_day(v.workspace_id) then
    raise exception 'Choose a day after the present end, and not in the past.' using errcode = 'PT422', detail = 'end';
  end if;
  perform app.pactora_renew(v, p_end);
end $$;
select app.offer('public.renew_contract(uuid,date)', 'authenticated');

-- By how many months a contract goes on: "12-month renewal", "renews for one year". Nothing where its terms name no length, or
-- several.
create or replace function app.term_months(p_terms text) returns int language sql immutable set search_path = '' as $$
  select case when count(distinct months) = 1 then min(months) end from (
    select case when m[1] ~ '^\d' then m[1]::int else array_position('{one,two,three,four,five,six,seven,eight,nine,ten,eleven,twelve}', m[1]) end
      * case m[2] when 'year' then 12 else 1 end as months
    from regexp_matches(lower(p_terms), '\m(\d{1,3}|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve)[\s-]+(month|year)', 'g') m) found
  where months between 1 and 1200
$$;

-- The end of the term that follows: a term that ends with a month's last day does so again. Terms that fit the day on which the
-- contract began are counted from there, or each short month would take days from all that follow.
create or replace function app.next_end(p_end date, p_months int, p_begin date) returns date language sql immutable set search_path = '' as $$
  select case when (p_begin + make_interval(months => n))::date = p_end + 1 then p_begin + make_interval(months => n + p_months)
    else p_end + 1 + make_interval(months => p_months) end::date - 1
  from (select (12 * (extract(year from p_end + 1) - extract(year from p_begin)) + extract(month from p_end + 1) - extract(month from p_begin))::int as n) m
$$;
