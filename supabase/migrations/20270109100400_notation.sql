-- One way to write figures and days in a workspace. Null where nobody has said.
alter table public.workspaces add column notation jsonb;
grant update (notation) on public.workspaces to authenticated;

-- As the first books say, else as the first company in equity does. Samples don't count.
update public.workspaces w set notation = first.notation
from (
  select distinct on (workspace_id) workspace_id, notation from (
    select workspace_id, created_at, 1 as rank, (
      select jsonb_object_agg(key, value) from jsonb_each(settings -> 'locale')
      where key in ('number_format', 'currency_position', 'negative_style', 'date_format', 'time_format', 'first_day_of_week')
    ) as notation
    from public.ledgra_companies
    where jsonb_typeof(settings -> 'locale') = 'object' and settings #>> '{locale,number_format}' is not null and not settings ? 'demo'
    union all
    select c.workspace_id, c.created_at, 2, jsonb_build_object(
      'number_format', case
        when s.settings ->> 'locale' ~ '^(en-IN|hi)' then '12,34,567.89'
        when s.settings ->> 'locale' = 'de-CH' then '1''234.56'
        when s.settings ->> 'locale' ~ '^(de|es|it|nl|pt|da|tr|id)' then '1.234,56'
        when s.settings ->> 'locale' ~ '^(fr|sv|nb|pl|cs|ru)' then '1 234,56'
        else '1,234.56' end,
      'currency_position', case when s.settings ->> 'locale' ~ '^(de-DE|es|it|fr|sv|pl|cs|ru)' then 'suffix_space' else 'prefix' end,
      'date_format', coalesce(s.settings ->> 'dateFormat', 'MM/dd/yyyy'),
      'time_format', case when s.settings ->> 'locale' ~ '^en' then 'h:mm a' else 'HH:mm' end)
    from public.sharewick_companies c join public.sharewick_settings s on s.company_id = c.id
    where s.settings ? 'locale' and not s.settings ? 'demo'
  ) said
  order by workspace_id, rank, created_at
) first
where first.workspace_id = w.id;

-- Where there is no company, what the deals said.
update public.workspaces w set notation = jsonb_build_object('guessed', true, 'date_format', format.own)
from (
  select workspace_id, replace(replace(value #>> '{}', 'DD', 'dd'), 'YYYY', 'yyyy') as own
  from public.dealwright_settings where key = 'dateFormat'
) format
where format.workspace_id = w.id and w.notation is null;
delete from public.dealwright_settings where key = 'dateFormat';
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.change_notation(p_workspace_id uuid, p_changes jsonb) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.require_keys(p_changes, '{number_format,currency_position,negative_style,date_format,time_format,first_day_of_week,timezone}');
  update public.workspaces set
    notation = coalesce(notation, '{}') - 'guessed' || (p_changes - 'timezone'),
    timezone = coalesce(p_changes ->> 'timezone', timezone)
  where id = p_workspace_id;
  if not found then
    raise exception 'Only an admin can change how this workspace writes numbers and days.' using errcode = '42501';
  end if;
end $$;

select app.offer('public.change_notation(uuid,jsonb)', 'authenticated');

create or replace function public.guess_notation(p_workspace_id uuid, p_notation jsonb) returns void
language sql set search_path = '' as $$
  update public.workspaces set notation = p_notation || '{"guessed": true}' || coalesce(notation, '{}')
  where id = p_workspace_id and (notation is null or notation ? 'guessed')
$$;

select app.offer('public.guess_notation(uuid,jsonb)', 'authenticated');

create or replace function app.settle_notation(p_workspace_id uuid, p_notation jsonb) returns void
language sql security definer set search_path = '' as $$
  update public.workspaces
  set notation = (select jsonb_object_agg(key, value) from jsonb_each(p_notation)
    where key in ('number_format', 'currency_position', 'negative_style', 'date_format', 'time_format', 'first_day_of_week'))
  where id = p_workspace_id and (notation is null or notation ? 'guessed') and p_notation ? 'number_format'
$$;

create or replace function app.write_as_workspace() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_notation jsonb;
begin
  if tg_op = 'INSERT' and not coalesce(new.settings ? 'demo', false) then
    perform app.settle_notation(new.workspace_id, new.settings -> 'locale');
  end if;
  select notation - 'guessed' || jsonb_build_object('timezone', timezone) into v_notation
  from public.workspaces where id = new.workspace_id;
  if v_notation is not null then
    new.settings := coalesce(new.settings, '{}') || jsonb_build_object('locale',
      case jsonb_typeof(new.settings -> 'locale') when 'object' then new.settings -> 'locale' else '{}' end || v_notation);
  end if;
  return new;
end $$;

create or replace function app.tell_companies_notation() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_companies set settings = settings where workspace_id = new.id;
  return null;
end $$;

create or replace function app.next_report_run(p_company_id uuid, p_frequency text) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone((select workspace_id from public.ledgra_companies where id = p_company_id));
  v_now constant timestamp := now() at time zone v_zone;
  v_unit constant text := case p_frequency when 'daily' then 'day' when 'weekly' then 'week' else 'month' end;
  v_next timestamp := date_trunc(v_unit, v_now) + interval '6 hours';
begin
  if v_next <= v_now then v_next := v_next + ('1 ' || v_unit)::interval; end if;
  return v_next at time zone v_zone;
end $$;

create or replace function public.ledgra_watch_books(p_company_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  c public.ledgra_companies;
  w app.watched_books;
  r record;
  v_today date;
  v_value numeric;
  v_is_on boolean;
begin
  select * into c from public.ledgra_companies where id = p_company_id;
  if c.id is null then return; end if;
  v_today := now() at time zone app.workspace_zone(c.workspace_id);
  insert into app.watched_books (company_id, through) values (c.id, v_today - 1) on conflict do nothing;
  select * into w from app.watched_books where company_id = c.id for update;
  if w.through >= v_today then return; end if;

  for r in
    select 'invoice.overdue' as event, i.id, format('Invoice %s for %s is overdue: %s.', i.invoice_number, p.name, app.money_text(c.id, i.amount_due, i.currency)) as text
    from public.ledgra_invoices i left join public.ledgra_contacts p on p.id = i.contact_id
    where i.company_id = c.id and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and i.due_date >= w.through and i.due_date < v_today
    union all
    select case when b.due_date < v_today then 'bill.overdue' else 'bill.due' end, b.id,
      format('Bill %s of %s %s %s: %s.', b.bill_number, p.name, case when b.due_date < v_today then 'was due on' else 'is due on' end, b.due_date,
        app.money_text(c.id, b.amount_due, b.currency))
    from public.ledgra_bills b left join public.ledgra_contacts p on p.id = b.contact_id
    where b.company_id = c.id and b.amount_due > 0 and b.status in ('awaiting_payment', 'partial')
      and (b.due_date >= w.through and b.due_date < v_today or b.due_date > w.through + 3 and b.due_date <= v_today + 3)
    union all
    select 'tax.filing_due', null, format('The tax return from %s to %s can be filed.', (start - pause)::date, start - 1)
    from (select date_trunc(unit, v_today)::date as start, case unit when 'quarter' then interval '3 months' else ('1 ' || unit)::interval end as pause
      from (select case app.setting('fiscora', c.settings, 'tax', 'filing_frequency') when 'monthly' then 'month' when 'yearly' then 'year' else 'quarter' end as unit) u) s
    where start > w.through and (jsonb_array_length(app.list(c.settings #> '{tax,registrations}')) > 0
      or exists (select from public.ledgra_tax_jurisdictions where company_id = c.id))
  loop
    perform app.tell_finance(c.id, r.event, jsonb_strip_nulls(jsonb_build_object('id', r.id, 'text', r.text)));
  end loop;

  -- An alert is told when its limit is passed, and again only after all was well in between.
  for r in select * from jsonb_to_recordset(app.list(c.settings #> '{automation,alerts}')) a (id text, about text, "limit" numeric, email text) loop
    if r.about = 'overdue' then
      select coalesce(sum(due), 0) into v_value from app.reported_documents(c.id, 'invoice') where due > 0 and due_date < v_today;
    else
      select coalesce(sum(s.debit - s.credit), 0) into v_value from app.ledger_sums(c.id, null, v_today) s
      join public.ledgra_accounts a on a.id = s.account_id and a.account_type = 'asset' and a.sub_type in ('bank', 'cash');
    end if;
    v_is_on := case r.about when 'overdue' then v_value > r."limit" else v_value < r."limit" end;
    if v_is_on and r.id <> all (w.alarms) and app.reads_reports(c.id, r.email) then
      perform public.schedule_work('fiscora-notice', jsonb_build_object('company_id', c.id, 'event', 'alert', 'channel', 'email', 'to', trim(r.email),
        'text', format(case r.about when 'overdue' then 'Overdue invoices come to %s, above %s.' else 'There is %s at the bank, below %s.' end,
          app.money_text(c.id, v_value, c.base_currency), app.money_text(c.id, r."limit", c.base_currency))), now(), gen_random_uuid()::text);
    end if;
    w.alarms := array_remove(w.alarms, r.id) || case when v_is_on then array[r.id] else '{}' end;
  end loop;

  for r in
    select s.*, start, (start - pause)::date as since
    from jsonb_to_recordset(app.list(c.settings #> '{automation,schedules}')) s (id text, what text, frequency text, email text)
    cross join lateral (select case s.frequency when 'weekly' then 'week' when 'quarterly' then 'quarter' else 'month' end as unit) u
    cross join lateral (select date_trunc(unit, v_today)::date as start,
      case unit when 'quarter' then interval '3 months' else ('1 ' || unit)::interval end as pause) p
    where start > w.through
  loop
    continue when not app.reads_reports(c.id, r.email);
    perform public.schedule_work('fiscora-statement', jsonb_build_object('company_id', c.id, 'what', r.what, 'to', trim(r.email),
      'from', r.since, 'until', r.start - 1), now(), gen_random_uuid()::text);
  end loop;

  delete from public.ledgra_notices where company_id = c.id and created_at < now() - interval '90 days';
  update app.watched_books set through = v_today, alarms = w.alarms where company_id = c.id;
end $$;

select app.offer('public.ledgra_watch_books(uuid)', 'service_role');

create or replace function public.sharewick_create_company(
  p_company jsonb, p_settings jsonb, p_workspace_id uuid default null, p_records jsonb default '{}'
) returns public.sharewick_companies language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_company public.sharewick_companies;
begin
  if p_workspace_id is null then
    insert into public.workspaces (name, is_named) values (p_company ->> 'name', false) returning id into p_workspace_id;
  end if;
  v_id := public.sharewick_add_company(p_workspace_id, p_company, p_records, p_settings);
  perform app.settle_notation(p_workspace_id, p_company -> 'notation');
  if p_company ->> 'description' <> '' then
    update public.sharewick_companies set description = p_company ->> 'description' where id = v_id;
  end if;
  perform app.open_by_level(v_id);
  select * into v_company from public.sharewick_companies where id = v_id;
  return v_company;
end $$;

select app.offer('public.sharewick_create_company(jsonb,jsonb,uuid,jsonb)', 'authenticated');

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
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.

create trigger write_as_workspace before insert or update of settings on public.ledgra_companies
  for each row execute function app.write_as_workspace();
create trigger tell_companies_notation after update of notation, timezone on public.workspaces
  for each row when ((old.notation, old.timezone) is distinct from (new.notation, new.timezone))
  execute function app.tell_companies_notation();
update public.ledgra_companies set settings = settings;
