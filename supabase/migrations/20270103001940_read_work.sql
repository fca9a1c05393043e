-- What is agreed to is what was looked at.

-- An expense may be changed until it is approved. Whoever agrees says what they saw of it, and a window that was
-- left open agrees to nothing else.
alter function public.ledgra_approve_expense(uuid) set schema app;
alter function app.ledgra_approve_expense(uuid) rename to agree_to_expense;
revoke all on function app.agree_to_expense(uuid) from public, anon, authenticated, service_role;

create function public.ledgra_approve_expense(p_id uuid, p_seen jsonb default '{}') returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  e := app.expense_for_change(p_id);
  -- Others who may open the company learn nothing about it here.
  if not to_jsonb(e) @> p_seen and (e.company_id = any (app.my_finance_companies('expenses.approve')) or e.id = any (app.my_documents_to_approve()))
  then
    raise exception 'Someone has changed this expense since you opened it. Look at it again.' using errcode = 'PT409';
  end if;
  return app.agree_to_expense(p_id);
end $$;
select app.offer('public.ledgra_approve_expense(uuid, jsonb)', 'authenticated');

-- The lines that are saved take the place of all that a pay run had. "seen" in p_run is its updated_at as the
-- caller knows it: one who was taken out or got a bonus since would silently be as before.
alter function public.ledgra_save_pay_run(uuid, jsonb, jsonb) set schema app;
alter function app.ledgra_save_pay_run(uuid, jsonb, jsonb) rename to write_pay_run;
revoke all on function app.write_pay_run(uuid, jsonb, jsonb) from public, anon, authenticated, service_role;

create function public.ledgra_save_pay_run(p_company_id uuid, p_run jsonb, p_lines jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if p_run ->> 'seen' is not null then
    v := app.take_pay_run((p_run ->> 'id')::uuid, 'payroll.edit');
    if v.updated_at <> (p_run ->> 'seen')::timestamptz then
      raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
    end if;
  end if;
  return app.write_pay_run(p_company_id, p_run - 'seen', p_lines);
end $$;
select app.offer('public.ledgra_save_pay_run(uuid, jsonb, jsonb)', 'authenticated');

-- Names are read on every screen, and each time it is asked whose expenses the caller may see. As before, but by
-- leaps from person to person instead of through every expense that there is.
create index on public.ledgra_expenses (company_id, submitted_by);
create index on public.ledgra_mileage_trips (company_id, user_id);
create or replace function app.my_spenders() returns uuid[] language sql stable security definer set search_path = '' as $$
  with recursive companies as materialized (
    select distinct unnest(app.my_finance_companies('purchases.view') || app.my_finance_companies('expenses.approve')) as id
  ), spenders as (
    select c.id as company_id, (select submitted_by from public.ledgra_expenses
      where company_id = c.id and submitted_by is not null order by submitted_by limit 1) as id
    from companies c
    union all
    select s.company_id, (select submitted_by from public.ledgra_expenses
      where company_id = s.company_id and submitted_by > s.id order by submitted_by limit 1)
    from spenders s where s.id is not null
  ), drivers as (
    select c.id as company_id, (select user_id from public.ledgra_mileage_trips
      where company_id = c.id and user_id is not null order by user_id limit 1) as id
    from companies c
    union all
    select d.company_id, (select user_id from public.ledgra_mileage_trips
      where company_id = d.company_id and user_id > d.id order by user_id limit 1)
    from drivers d where d.id is not null
  )
  select coalesce(array_agg(distinct id), '{}') from (
    select id from spenders union all select id from drivers
    union all select submitted_by from public.ledgra_expenses where id = any ((select app.my_documents_to_approve())::uuid[])) people
  where id is not null
$$;
