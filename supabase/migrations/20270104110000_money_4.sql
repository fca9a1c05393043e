-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.record_name(p_type text, p_record jsonb) returns text
language sql immutable set search_path = '' as $$
  select coalesce(p_record ->> 'name', p_record ->> (p_type || '_number'), p_record ->> 'account_name',
    p_record ->> 'run_number', p_record ->> 'email', p_record ->> 'description')
$$;

create or replace function app.log_finance_added() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.log_finance(
    company_id, tg_argv[0], case when count(*) = 1 then min(added ->> 'id') end, 'created',
    case when count(*) = 1 then jsonb_strip_nulls(jsonb_build_object('name', min(app.record_name(tg_argv[0], added))))
      else jsonb_build_object('count', count(*)) end,
    tg_argv[1])
  from (
    select coalesce(r ->> 'company_id', r ->> 'id')::uuid as company_id, r as added
    from (select to_jsonb(rows) as r from rows) rows
  ) rows group by company_id;
  return null;
end $$;

create or replace function app.log_finance_changed() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old jsonb := to_jsonb(old);
  v_new jsonb := case when tg_op = 'UPDATE' then to_jsonb(new) end;
  v_company constant uuid := coalesce(v_old ->> 'company_id', v_old ->> 'id');
  v_id constant text := v_old ->> 'id';
  v_untold constant text[] := tg_argv[2]::text[] || '{created_at,updated_at}'::text[];
  v_changes jsonb;
begin
  if tg_op = 'DELETE' then
    v_changes := jsonb_build_object('before', jsonb_strip_nulls(v_old - v_untold));
  else
    select jsonb_build_object('before', jsonb_object_agg(key, v_old -> key), 'after', jsonb_object_agg(key, value))
    into v_changes from jsonb_each(v_new - v_untold) where value is distinct from v_old -> key having count(*) > 0;
    if v_changes is null then return null; end if;
  end if;
  v_changes := v_changes || jsonb_strip_nulls(jsonb_build_object('name', app.record_name(tg_argv[0], v_old)));
  perform app.log_finance(
    v_company, tg_argv[0], v_id, case tg_op when 'DELETE' then 'deleted' else 'updated' end, v_changes, tg_argv[1]);
  return null;
end $$;

create or replace function public.ledgra_dashboard_summaries(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_month constant date := date_trunc('month', p_today);
begin
  perform app.require_reports(p_company_id);
  return (
    with digits as (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id),
    invoices as (
      select status, currency, issue_date, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((total - tax_total) / coalesce(exchange_rate, 1), n) as base_net,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status in ('sent', 'viewed', 'partial', 'overdue', 'paid') as is_issued,
        status in ('sent', 'viewed', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_invoices, digits where company_id = p_company_id
    ), bills as (
      select status, currency, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status not in ('draft', 'void', 'voided', 'cancelled') as is_billed,
        status in ('awaiting_payment', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_bills, digits where company_id = p_company_id
    ), expenses as (
      select status, currency, amount, round(amount / coalesce(exchange_rate, 1), n) as base, status in ('approved', 'reimbursed') as is_counted
      from public.ledgra_expenses, digits where company_id = p_company_id
    )
    select jsonb_build_object(
      'invoices', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_issued), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'draftCount', count(*) filter (where status = 'draft'), 'count', count(*),
          'thisMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date >= v_month and issue_date < v_month + interval '1 month'), 0),
          'lastMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date < v_month and issue_date >= v_month - interval '1 month'), 0),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from invoices where is_issued group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open and is_late group by 1) c))
        from invoices),
      'bills', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_billed), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'count', count(*), 'billCount', count(*) filter (where is_billed),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from bills where is_billed group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open and is_late group by 1) c))
        from bills),
      'expenses', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_counted), 0),
          'pending', count(*) filter (where status = 'pending'), 'count', count(*) filter (where is_counted),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount) from expenses where is_counted group by 1) c))
        from expenses)));
end $$;

select app.offer('public.ledgra_dashboard_summaries(uuid,date)', 'authenticated');

create or replace function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = p_company_id);
  v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key))
      || app.changed_settings(v_settings, v_company.settings));
  return v_company;
end $$;

select app.offer('public.ledgra_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function public.ledgra_invite_member(
  p_company_id uuid, p_email text, p_role text default null, p_role_id uuid default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_workspace constant uuid := (select workspace_id from public.ledgra_companies where id = p_company_id);
  v_letter jsonb;
begin
  perform app.require_finance(p_company_id, 'admin');
  v_letter := public.invite_to_workspace(v_workspace, v_email, coalesce((
    select role from public.workspace_invitations
    where workspace_id = v_workspace and email = v_email and accepted_at is null and expires_at > now()), 'guest'));
  insert into public.ledgra_members as m (company_id, email, role, role_id) values (p_company_id, v_email, p_role, p_role_id)
  on conflict (company_id, email) do update set role = excluded.role, role_id = excluded.role_id;
  return v_letter || jsonb_build_object('company', (select name from public.ledgra_companies where id = p_company_id));
end $$;

select app.offer('public.ledgra_invite_member(uuid,text,text,uuid)', 'authenticated');

create or replace function app.changed_settings(p_before jsonb, p_after jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  with parts as (
    select side, concat_ws('.', key, part) as name, coalesce(inner_value, value) as value
    from (values ('before', p_before), ('after', p_after)) sides (side, settings)
    cross join lateral jsonb_each(coalesce(settings, '{}'))
    left join lateral jsonb_each(case jsonb_typeof(value) when 'object' then value end) inside (part, inner_value) on true
  ), changed as (
    select name, min(value::text) filter (where side = 'before')::jsonb as old, min(value::text) filter (where side = 'after')::jsonb as new
    from parts group by name
  )
  select jsonb_build_object('before', coalesce(jsonb_object_agg(name, old), '{}'), 'after', coalesce(jsonb_object_agg(name, new), '{}'))
  from changed where old is distinct from new
$$;

create or replace function public.ledgra_save_admin_settings(p_company_id uuid, p_key text, p_value jsonb, p_secrets jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare
  v_before constant jsonb := (select value from public.ledgra_admin_settings where company_id = p_company_id and key = p_key);
begin
  perform app.require_finance(p_company_id, 'admin');
  insert into public.ledgra_admin_settings as s (company_id, key, value, secrets)
  values (p_company_id, p_key, p_value, jsonb_strip_nulls(p_secrets))
  on conflict (company_id, key) do update
    set value = excluded.value, secrets = jsonb_strip_nulls(s.secrets || p_secrets);
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', jsonb_build_array(p_key)) || app.changed_settings(v_before, p_value), 'access');
end $$;

select app.offer('public.ledgra_save_admin_settings(uuid,text,jsonb,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
