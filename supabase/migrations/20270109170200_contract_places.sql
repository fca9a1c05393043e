-- Finding, counting and looking up contracts, their parties, files and log.
create view app.pactora_log as
  select * from public.history
  where app = 'pactora' and workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
    and case when is_gone then workspace_id = any ((select app.my_workspaces('admin'))::uuid[])
      else record_id not in (select unnest(app.my_closed_contracts())) end;
grant select on app.pactora_log to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_ask_rates(p_workspace_id uuid, p_base text) returns void language plpgsql security definer set search_path = '' as $$
declare v_used constant text[] := array(select distinct currency from public.pactora_contracts where workspace_id = p_workspace_id);
begin
  if not p_workspace_id = any (app.my_workspaces()) or v_used <@ array[p_base] then return; end if;
  perform public.schedule_work('dealwright-rates', jsonb_build_object('currency', p_base, 'used', v_used), now(),
    format('contracts %s %s %s %s', p_workspace_id, p_base, array_length(v_used, 1), (now() at time zone 'UTC')::date));
end $$;

create or replace function public.pactora_figures(p_workspace_id uuid) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_base constant text := app.dealwright_currency(p_workspace_id);
  v_today constant date := app.workspace_day(p_workspace_id);
  v_figures jsonb;
begin
  perform app.pactora_ask_rates(p_workspace_id, v_base);
  with groups as (
    select status, contract_type, currency, date_trunc('month', created_at)::date as month, count(*) as n, sum(value) as value,
      count(*) filter (where expiration_date between v_today and v_today + 30) as expiring,
      sum(value) filter (where expiration_date between v_today and v_today + 90) as ending_value
    from public.pactora_contracts where workspace_id = p_workspace_id and not is_archived group by 1, 2, 3, 4
  ), rates as (
    select currency, app.dealwright_rate(p_workspace_id, currency, v_base, v_today) as rate from (select distinct currency from groups) c
  ), worth as (
    select g.*, g.value * rate as worth, ending_value * rate as ending_worth from groups g join rates using (currency)
  )
  select jsonb_build_object(
    'currency', v_base, 'count', coalesce(sum(n), 0), 'value', coalesce(sum(worth), 0),
    'active', coalesce(sum(n) filter (where status in ('active', 'renewed')), 0),
    'active_value', coalesce(sum(worth) filter (where status in ('active', 'renewed')), 0),
    'expiring', coalesce(sum(expiring) filter (where status = 'active'), 0),
    'ending_value', coalesce(sum(ending_worth) filter (where status = 'active'), 0),
    'missing', coalesce((select jsonb_agg(currency order by currency) from rates where rate is null and currency in (select currency from groups where value > 0)), '[]'),
    'statuses', coalesce((select jsonb_object_agg(status, s) from (
      select status, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by status) t), '{}'),
    'types', coalesce((select jsonb_object_agg(contract_type, s) from (
      select contract_type, jsonb_build_object('count', sum(n), 'value', coalesce(sum(worth), 0)) as s from worth group by contract_type) t), '{}'),
    'ends', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select date_trunc('month', expiration_date)::date as month, count(*) as n,
        coalesce(sum(c.value * (select rate from rates r where r.currency = c.currency)), 0) as value
      from public.pactora_contracts c
      where workspace_id = p_workspace_id and not is_archived and status in ('active', 'renewed', 'signed')
        and expiration_date >= date_trunc('month', v_today) and expiration_date < date_trunc('month', v_today) + interval '12 months'
      group by 1) t), '[]'),
    'months', coalesce((select jsonb_agg(jsonb_build_object('month', month, 'count', n, 'value', value) order by month) from (
      select month, sum(n) as n, coalesce(sum(worth), 0) as value from worth where month > v_today - interval '12 months' group by month) t), '[]'))
  into v_figures from worth;
  return v_figures;
end $$;

select app.offer('public.pactora_figures(uuid)', 'authenticated');

create or replace function public.pactora_counts(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'pendingApprovals', count(a.id), 'mine', count(*) filter (where a.approver_id = auth.uid()),
    'overdueObligations', (select count(*) from public.pactora_obligations
      where workspace_id = p_workspace_id and status not in ('completed', 'waived') and due_date < day),
    'expiringSoon', (select count(*) from public.pactora_contracts
      where workspace_id = p_workspace_id and status = 'active' and not is_archived and expiration_date between day and day + 30))
  from (select app.workspace_day(p_workspace_id) as day) today
  left join public.pactora_approvals a on a.status = 'pending' and a.contract_id in (select id from public.pactora_contracts where workspace_id = p_workspace_id)
  group by day
$$;

select app.offer('public.pactora_counts(uuid)', 'authenticated');

create or replace function public.pactora_find(p_workspace_id uuid, p_words text[]) returns table (kind text, id uuid, title text, detail text)
language sql stable set search_path = '' as $$
  with sought as (select array(select '%' || regexp_replace(word, '([\\%_])', '\\\1', 'g') || '%' from unnest(p_words[:20]) word) as words)
  (select 'contract', c.id, c.title, concat_ws(' · ', c.contract_number, c.counterparty) from public.pactora_contracts c, sought
    where c.workspace_id = p_workspace_id and not c.is_archived and concat_ws(' ', c.title, c.contract_number, c.counterparty) ilike all (words)
    order by c.updated_at desc, c.id limit 8)
  union all
  (select 'template', t.id, t.name, t.description from public.pactora_templates t, sought
    where t.workspace_id = p_workspace_id and t.name ilike all (words) order by t.name, t.id limit 8)
  union all
  (select 'clause', l.id, l.title, l.clause_type from public.pactora_clauses l, sought
    where l.workspace_id = p_workspace_id and l.title ilike all (words) order by l.title, l.id limit 8)
$$;

select app.offer('public.pactora_find(uuid,text[])', 'authenticated');

create or replace function public.pactora_find_texts(p_workspace_id uuid, p_words text[]) returns table (id uuid, title text, excerpt text)
language sql stable set search_path = '' as $$
  select d.record_id, d.title, app.excerpt(d.search_text, words)
  from public.scrivana_documents d, (select p_words[:20] offset 0) sought (words)
  where d.workspace_id = p_workspace_id and d.record_table = 'pactora_contracts' and app.has_words(d.search_text, words)
  order by d.updated_at desc, d.id limit 8
$$;

select app.offer('public.pactora_find_texts(uuid,text[])', 'authenticated');

create or replace function public.pactora_files(p_workspace_id uuid, p_search text default '', p_before timestamptz default null)
returns table (id uuid, file_name text, file_type text, file_size bigint, file_key text, kind text, created_at timestamptz, contract_id uuid,
  contract_title text)
language sql stable set search_path = '' as $$
  select f.id, f.file_name, f.file_type, f.file_size, f.file_key, f.kind, f.created_at, c.id, c.title
  from public.pactora_attachments f join public.pactora_contracts c on c.id = f.contract_id
  where c.workspace_id = p_workspace_id and (p_before is null or f.created_at < p_before)
    and concat_ws(' ', f.file_name, c.title) ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%'
  order by f.created_at desc, f.id limit 100
$$;

select app.offer('public.pactora_files(uuid,text,timestamp with time zone)', 'authenticated');

create or replace function public.pactora_file_figures(p_workspace_id uuid)
returns table (file_type text, ending text, files bigint, size numeric) language sql stable set search_path = '' as $$
  select f.file_type, lower(substring(f.file_name from '[^.]*$')), count(*), coalesce(sum(f.file_size), 0)
  from public.pactora_attachments f join public.pactora_contracts c on c.id = f.contract_id
  where c.workspace_id = p_workspace_id group by 1, 2
$$;

select app.offer('public.pactora_file_figures(uuid)', 'authenticated');

create or replace function public.pactora_log(
  p_workspace_id uuid, p_type text default null, p_from date default null, p_to date default null, p_search text default null,
  p_before bigint default null, p_most int default 200
) returns setof public.history language plpgsql stable set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
  v_since constant timestamptz := coalesce(p_from::timestamp at time zone v_zone, '-infinity');
  v_until timestamptz := coalesce((p_to + 1)::timestamp at time zone v_zone, 'infinity');
begin
  if p_before is not null then v_until := least(v_until, (select created_at from public.history where id = p_before)); end if;
  return query select * from app.pactora_log h
  where workspace_id = p_workspace_id and created_at >= v_since and (created_at < v_until or created_at = v_until and id < p_before)
    and (p_type is null or event = p_type)
    and (v_search is null or concat_ws(' ', event, record_title, actor_name, details::text) ilike v_search)
  order by created_at desc, id desc limit least(p_most, 1000);
end $$;

select app.offer('public.pactora_log(uuid,text,date,date,text,bigint,int)', 'authenticated');

create or replace function public.pactora_log_figures(
  p_workspace_id uuid, p_type text default null, p_from date default null, p_to date default null, p_search text default null
) returns jsonb language plpgsql stable set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone(p_workspace_id);
  v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
  v_since constant timestamptz := coalesce(p_from::timestamp at time zone v_zone, '-infinity');
  v_until constant timestamptz := coalesce((p_to + 1)::timestamp at time zone v_zone, 'infinity');
  v_today constant timestamptz := app.workspace_day(p_workspace_id)::timestamp at time zone v_zone;
begin
  return (
    with groups as (
      select event, actor_id, count(*) as n, count(*) filter (where created_at >= v_today) as today from app.pactora_log
      where workspace_id = p_workspace_id and created_at >= v_since and created_at < v_until and (p_type is null or event = p_type)
        and (v_search is null or concat_ws(' ', event, record_title, actor_name, details::text) ilike v_search)
      group by event, actor_id)
    select jsonb_build_object('total', coalesce(sum(n), 0), 'uniqueActors', count(distinct actor_id), 'todayCount', coalesce(sum(today), 0),
      'topTypes', coalesce((select jsonb_agg(jsonb_build_array(event, n) order by n desc, event) from (
        select event, sum(n) as n from groups group by event order by n desc, event limit 8) t), '[]'))
    from groups);
end $$;

select app.offer('public.pactora_log_figures(uuid,text,date,date,text)', 'authenticated');

create or replace function app.pactora_shorten_log(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  delete from public.history
  where workspace_id = p_workspace_id and app = 'pactora'
    and created_at < now() - app.whole(app.pactora_setting(p_workspace_id, 'perm.dataRetentionDays')) * interval '1 day'
$$;

create or replace function app.pactora_mail_notice() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_setting constant text := case
    when new.event = 'created' then 'contractCreated'
    when new.event in ('signed', 'not_signed') then 'contractSigned'
    when new.event = 'approval_requested' then 'approvalRequired'
    when new.event = 'obligation_due' then 'obligationDue'
    when new.event in ('expires', 'notice_ends') then 'contractExpiring'
    when new.event = 'amendment_requested' then 'amendmentRequested' end;
begin
  if v_setting is not null and app.pactora_setting(new.workspace_id, 'notif.' || v_setting) = 'true' then
    perform public.schedule_work('pactora-notice-mail', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  end if;
  return null;
end $$;

create or replace function public.pactora_counterparties(p_workspace_id uuid, p_search text default '', p_from int default 0)
returns table (name text, company text, email text, contracts int, entries int, roles text[], statuses text[], latest_contract text, latest_at timestamptz)
language sql stable set search_path = '' as $$
  with sought as (select '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%' as pattern)
  select (array_agg(p.name order by p.created_at desc, p.id))[1], (array_agg(p.company order by p.created_at desc, p.id))[1],
    (array_agg(p.email order by p.created_at desc, p.id))[1], count(distinct c.id)::int, count(*)::int,
    array(select r from unnest(array_agg(p.role order by p.created_at desc)) with ordinality u (r, n) group by r order by min(n)),
    array(select s from unnest(array_agg(p.signing_status order by p.created_at desc)) with ordinality u (s, n) group by s order by min(n)),
    (array_agg(c.title order by p.created_at desc, p.id))[1], max(p.created_at)
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id, sought
  where c.workspace_id = p_workspace_id and concat_ws(' ', p.name, p.company, p.email) ilike pattern
  group by lower(p.name), lower(coalesce(p.company, ''))
  order by count(*) desc, max(p.created_at) desc, lower(p.name), lower(coalesce(p.company, '')) offset greatest(p_from, 0) limit 100
$$;

select app.offer('public.pactora_counterparties(uuid,text,int)', 'authenticated');

create or replace function public.pactora_party_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'totalParties', count(distinct (lower(p.name), lower(coalesce(p.company, '')))),
    'totalCompanies', count(distinct lower(p.company)) filter (where p.company <> ''),
    'totalSigned', count(*) filter (where p.signing_status = 'signed'),
    'totalPending', count(*) filter (where p.signing_status = 'pending'),
    'totalContracts', count(distinct p.contract_id))
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id where c.workspace_id = p_workspace_id
$$;

select app.offer('public.pactora_party_figures(uuid)', 'authenticated');

create or replace function public.pactora_party_entries(p_workspace_id uuid, p_name text, p_company text)
returns table (id uuid, contract_id uuid, contract_title text, role text, signing_status text, created_at timestamptz)
language sql stable set search_path = '' as $$
  select p.id, c.id, c.title, p.role, p.signing_status, p.created_at
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id
  where c.workspace_id = p_workspace_id and lower(p.name) = lower(p_name) and lower(coalesce(p.company, '')) = lower(coalesce(p_company, ''))
  order by p.created_at desc, p.id limit 200
$$;

select app.offer('public.pactora_party_entries(uuid,text,text)', 'authenticated');

create or replace function app.pactora_follow_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_today date;
begin
  select * into v from public.pactora_contracts where agreement_id = new.id for no key update;
  if v.id is null then return null; end if;
  v_today := app.workspace_day(v.workspace_id);
  if new.status = any ('{sent,pending,in_progress}') then
    update public.pactora_contracts set status = 'pending_signature' where id = v.id and status <> 'pending_signature';
  elsif new.status = 'completed' then
    update public.pactora_contracts set execution_date = v_today, effective_date = coalesce(effective_date, v_today),
      status = case when coalesce(effective_date, v_today) <= v_today then 'active' else 'signed' end
    where id = v.id;
  elsif v.status = 'pending_signature' then
    -- Declined, withdrawn or too late: it can be changed and sent again, and everybody signs anew.
    update public.pactora_parties set signing_status = 'pending', viewed_at = null, signed_at = null where contract_id = v.id;
    update public.pactora_contracts set status = case when app.pactora_missing_approval(v) is null then 'approved' else 'draft' end where id = v.id;
  end if;
  return null;
end $$;

create or replace function app.pactora_guard_parties() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.pactora_contracts c where id = coalesce(new.contract_id, old.contract_id) and (status = 'pending_signature'
    or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed')))
  then
    raise exception 'This contract is out to be signed, or signed: its parties stay as they are.' using errcode = 'PT409', detail = 'out';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.pactora_guard_terms() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
end $$;

create or replace function app.pactora_keep_template(p_template_id uuid, p_agreement_id uuid) returns void language plpgsql set search_path = '' as $$
begin
  raise exception 'A template is nothing to sign. Draw up a contract from it.' using errcode = 'PT409', detail = 'template';
end $$;

create or replace function app.pactora_text(p_contract_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'title', c.title, 'is_personal', c.is_personal,
    -- From the moment it is sent: what people sign is what was approved.
    'is_locked', exists (select from public.inkseal_documents where id = c.agreement_id and status <> all ('{declined,voided,expired}'))
      or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed'),
    'variables', jsonb_build_object(
      'contract_title', c.title, 'contract_number', c.contract_number,
      'contract_value', app.write_money(c.value, c.currency, w.notation ->> 'number_format'),
      'effective_date', app.written_day(c.effective_date), 'expiration_date', app.written_day(c.expiration_date),
      'notice_period', c.notice_period_days || ' days', 'renewal_terms', c.renewal_terms,
      'jurisdiction', c.jurisdiction, 'governing_law', c.governing_law,
      'our_company', coalesce(ours.company, nullif(app.pactora_setting(c.workspace_id, 'general.orgName'), ''), ours.name, w.name), 'our_name', ours.name,
      'counterparty', coalesce(theirs.company, theirs.name), 'counterparty_name', theirs.name, 'counterparty_email', theirs.email),
    'recipients', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'email', coalesce(email, ''), 'role', 'signer', 'color',
        (array['#2563eb', '#059669', '#d97706', '#db2777', '#7c3aed'])[1 + (n - 1) % 5]) order by n), '[]')
      from (select *, row_number() over (order by sequence, created_at, id) as n from public.pactora_parties where contract_id = c.id) p))
  from public.pactora_contracts c join public.workspaces w on w.id = c.workspace_id
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role = 'our_company' order by sequence, created_at, id limit 1) ours on true
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role not in ('our_company', 'witness') order by sequence, created_at, id limit 1
  ) theirs on true
  where c.id = p_contract_id
$$;

create or replace function app.setting_defaults() returns jsonb
language sql immutable set search_path = '' as $$
  select '{
  "fiscora": {
    "onboarding": {
      "version": 1,
      "answers": {
        "businessKind": "services",
        "tracksInventory": false,
        "runsPayroll": false,
        "usesProjects": false,
        "multiCurrency": false,
        "sendsEstimates": false,
        "usesPurchaseOrders": false,
        "teamSize": "solo",
        "wantsPortal": false
      }
    },
    "locale": {
      "number_format": "1,234.56",
      "currency_position": "prefix",
      "negative_style": "minus",
      "date_format": "MM/dd/yyyy",
      "time_format": "h:mm a",
      "first_day_of_week": 1,
      "language": "system",
      "timezone": "UTC",
      "working_days": [
        1,
        2,
        3,
        4,
        5
      ],
      "rtl_preview": false
    },
    "preferences": {
      "rounding": "half_up"
    },
    "invoicing": {
      "payment_terms_days": 14,
      "default_tax_rate": 0,
      "late_fee_enabled": false,
      "late_fee_basis": "percent",
      "late_fee_value": 1.5,
      "late_fee_grace_days": 3
    },
    "accounting_policy": {
      "basis": "accrual",
      "period_lock_strength": "soft",
      "period_lock_override_roles": [
        "owner",
        "admin"
      ],
      "retained_earnings_account": "3900",
      "rounding_account": "8900",
      "suspense_account": "1090",
      "auto_post_threshold": 0,
      "approval_required_over": 5000,
      "approval_enabled": false,
      "opening_balances_locked": false,
      "dimensions": [
        {
          "id": "class",
          "key": "class",
          "label": "Class",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "location",
          "key": "location",
          "label": "Location",
          "required_on": [],
          "enabled": false
        },
        {
          "id": "project",
          "key": "project",
          "label": "Project",
          "required_on": [],
          "enabled": false
        }
      ]
    },
    "default_accounts": {},
    "banking": {
      "default_clearing_account": "1090",
      "default_fee_account": "6800",
      "default_interest_income_account": "7100",
      "default_interest_expense_account": "8100",
      "default_rounding_account": "8900",
      "statement_format": "auto",
      "csv_date_column": "Date",
      "csv_amount_column": "Amount",
      "csv_description_column": "Description",
      "csv_invert_amount": false,
      "ofx_strict_mode": false,
      "reconciliation_tolerance_amount": 0.05,
      "reconciliation_tolerance_days": 2,
      "match_confidence_threshold": 80,
      "auto_match_enabled": true,
      "rules": []
    },
    "fx": {
      "enabled_currencies": [
        "USD",
        "EUR",
        "GBP"
      ],
      "fx_provider": "ecb",
      "refresh_cadence": "daily",
      "rounding": "half_up",
      "rounding_precision": 2,
      "realized_gain_account": "7300",
      "realized_loss_account": "8300",
      "unrealized_gain_account": "7310",
      "unrealized_loss_account": "8310",
      "revaluation_enabled": false,
      "revaluation_cadence": "monthly",
      "revaluation_day": 1,
      "manual_rates": {}
    },
    "tax": {
      "registrations": [],
      "reverse_charge": false,
      "withholding_enabled": false,
      "withholding_rate": 0,
      "place_of_supply": "destination",
      "filing_frequency": "quarterly",
      "prices_include_tax": false
    },
    "einvoicing": {
      "regime": "",
      "vatNumber": "",
      "sellerName": ""
    },
    "automation": {
      "rules": [],
      "alerts": [],
      "schedules": []
    },
    "integrations": {
      "bank_feeds": [
        {
          "id": "plaid",
          "name": "Plaid",
          "status": "disconnected"
        },
        {
          "id": "yodlee",
          "name": "Yodlee",
          "status": "disconnected"
        },
        {
          "id": "truelayer",
          "name": "TrueLayer",
          "status": "disconnected"
        }
      ],
      "gateways": [
        {
          "id": "stripe",
          "name": "Stripe",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paddle",
          "name": "Paddle",
          "enabled": false,
          "default_for": []
        },
        {
          "id": "paypal",
          "name": "PayPal",
          "enabled": false,
          "default_for": []
        }
      ],
      "cross_apps": [
        {
          "id": "daymark",
          "label": "Daymark - book payment reminders",
          "enabled": true
        },
        {
          "id": "postara",
          "label": "Postara - send branded emails",
          "enabled": true
        },
        {
          "id": "inkseal",
          "label": "Inkseal - sign quotes and contracts",
          "enabled": false
        },
        {
          "id": "pactora",
          "label": "Pactora - attach engagement letters",
          "enabled": false
        },
        {
          "id": "crewden",
          "label": "Crewden - sync employees and payroll",
          "enabled": false
        }
      ],
      "storage_backend": "s3"
    },
    "ai": {
      "enabled": true,
      "default_model": "google/gemini-2.5-flash",
      "surfaces": {
        "categorisation": true,
        "receipt_ocr": true,
        "anomaly_detection": true,
        "narrative_reports": false,
        "search": true,
        "forecasting": false,
        "suggested_journals": false
      },
      "auto_apply_threshold": 0.85,
      "data_sharing": "anonymised",
      "retention_days": 30,
      "per_user_optout": true,
      "custom_instructions": ""
    },
    "data": {
      "backup": {
        "enabled": false,
        "frequency": "weekly",
        "hour": 2,
        "destination": "s3",
        "encrypt": true,
        "retain_count": 8
      },
      "retention": {
        "enabled": false,
        "documents_years": 7,
        "journals_years": 10,
        "audit_log_days": 365,
        "attachments_years": 7,
        "auto_purge": false
      },
      "gdpr": {
        "data_region": "auto",
        "allow_data_export_self_serve": true,
        "allow_deletion_self_serve": false
      }
    },
    "notifications": {
      "channels": {
        "in_app": {
          "enabled": true,
          "target": ""
        },
        "email": {
          "enabled": true,
          "target": ""
        },
        "browser_push": {
          "enabled": false,
          "target": ""
        },
        "mobile_push": {
          "enabled": false,
          "target": ""
        },
        "slack": {
          "enabled": false,
          "target": ""
        },
        "teams": {
          "enabled": false,
          "target": ""
        }
      },
      "events": {
        "invoice.paid": {
          "in_app": true,
          "email": false
        },
        "invoice.overdue": {
          "in_app": true,
          "email": true
        },
        "bill.due": {
          "in_app": true,
          "email": false
        },
        "bill.approved": {
          "in_app": true,
          "email": false
        },
        "low_stock": {
          "in_app": true,
          "email": false
        },
        "reconciliation.drift": {
          "in_app": true,
          "email": false
        },
        "approval.requested": {
          "in_app": true,
          "email": true
        },
        "payroll.run": {
          "in_app": true,
          "email": false
        },
        "period.closing": {
          "in_app": true,
          "email": false
        },
        "report.ready": {
          "in_app": true,
          "email": false
        },
        "tax.filing_due": {
          "in_app": true,
          "email": false
        }
      },
      "quiet_hours": {
        "enabled": false,
        "start": "21:00",
        "end": "07:00"
      },
      "digest": {
        "enabled": false,
        "frequency": "weekly",
        "day_of_week": 1,
        "hour": 8
      },
      "escalations": []
    }
  },
  "heraldo": {
    "campaign_sent": {
      "email": true,
      "in_app": true
    },
    "campaign_scheduled": {
      "email": false,
      "in_app": true
    },
    "campaign_failed": {
      "email": true,
      "in_app": true
    },
    "new_subscriber": {
      "email": false,
      "in_app": true
    },
    "subscriber_unsubscribed": {
      "email": false,
      "in_app": true
    },
    "subscriber_milestone": {
      "email": true,
      "in_app": true
    },
    "bounce_threshold": {
      "email": true,
      "in_app": true
    },
    "complaint_threshold": {
      "email": true,
      "in_app": true
    },
    "reputation_drop": {
      "email": true,
      "in_app": true
    },
    "automation_error": {
      "email": true,
      "in_app": true
    },
    "automation_completed": {
      "email": false,
      "in_app": true
    },
    "weekly_digest": {
      "email": true,
      "in_app": false
    },
    "monthly_report": {
      "email": true,
      "in_app": false
    }
  },
  "sharewick": {
    "snapshots": {
      "autoOnRoundClose": true,
      "autoOnGrantExercise": false,
      "maxRetention": 100,
      "labelFormat": "{event}, {date}"
    },
    "valuation_expiry": {
      "enabled": true,
      "email_admins": false,
      "windows": [
        90,
        30
      ]
    }
  },
  "dealwright": {
    "dealRotDays": 14,
    "currency": "USD",
    "winReasons": [
      "Best value proposition",
      "Strong relationship",
      "Superior product fit",
      "Competitive pricing",
      "Fast implementation"
    ],
    "lossReasons": [
      "Price too high",
      "Went with competitor",
      "Budget cut / no budget",
      "Timing not right",
      "Requirements changed",
      "No decision made",
      "Champion left company"
    ],
    "goals": [],
    "emailTemplates": [],
    "automations": [],
    "smartReminders": [
      {
        "id": "rem-inactivity-7",
        "name": "7-Day Inactivity Alert",
        "enabled": true,
        "type": "inactivity",
        "inactivityDays": 7,
        "notificationMessage": "No activity for 7 days — follow up!"
      },
      {
        "id": "rem-close-3",
        "name": "3 Days Before Close",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 3,
        "closeDateDirection": "before",
        "notificationMessage": "Deal closing in 3 days!"
      },
      {
        "id": "rem-overdue",
        "name": "Overdue Deal Alert",
        "enabled": true,
        "type": "close_date",
        "closeDateDays": 1,
        "closeDateDirection": "after",
        "notificationMessage": "Deal is past expected close date!"
      }
    ],
    "followUpSequences": [],
    "customTemplates": [],
    "playbooks": []
  },
  "pactora": {
    "general": {
      "orgName": "",
      "prefix": "PAC",
      "brandColor": "",
      "showLogo": true
    },
    "notif": {
      "contractCreated": false,
      "contractSigned": true,
      "approvalRequired": true,
      "obligationDue": true,
      "contractExpiring": true,
      "amendmentRequested": true,
      "expirationWarningDays": "30",
      "obligationReminderDays": "7",
      "renewalReminderDays": "30",
      "dailyDigest": false,
      "weeklyReport": false
    },
    "perm": {
      "requireApprovalForExecution": true,
      "dualSignature": false,
      "dualSignatureFrom": "100000",
      "restrictTemplateEditing": false,
      "dataRetentionDays": ""
    }
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.

update app.record_texts set sends = 'app.pactora_keep_template' where record_table = 'pactora_templates';
create trigger mail_contract_notice after insert on public.notices for each row
  when (new.app = 'pactora') execute function app.pactora_mail_notice();

create trigger guard_parties before insert or delete or update of name, company, email, role on public.pactora_parties for each row
  when (current_user = 'authenticated') execute function app.pactora_guard_parties();
create trigger guard_terms before update on public.pactora_contracts for each row
  when (current_user = 'authenticated' and old.status = 'pending_signature'
    and (old.value, old.currency, old.effective_date, old.expiration_date, old.notice_period_days, old.auto_renew, old.renewal_terms,
        old.jurisdiction, old.governing_law)
      is distinct from (new.value, new.currency, new.effective_date, new.expiration_date, new.notice_period_days, new.auto_renew, new.renewal_terms,
        new.jurisdiction, new.governing_law))
  execute function app.pactora_guard_terms();
-- The scan is what proves a signature on paper.
create policy keep_scans on public.pactora_attachments as restrictive for delete to authenticated
  using (kind <> 'signed' or contract_id in (select id from public.pactora_contracts where execution_date is null));
