-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.juriva_books(p_workspace_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_companies
  where workspace_id = p_workspace_id and id = any (app.my_finance_companies('sales.view')) order by created_at, id limit 1
$$;

create or replace function public.juriva_books(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('company', c.id, 'currency', c.base_currency,
    'canBill', c.id = any (app.my_finance_companies('sales.edit')),
    -- With nobody there to approve them, hours can be billed at once.
    'isAlone', c.id = any (app.companies_of_one()),
    'rate', (select rate from public.ledgra_time_entries where user_id = auth.uid() and company_id = c.id and rate > 0 order by date desc, id limit 1))
  from public.ledgra_companies c where c.id = (select app.juriva_books(p_workspace_id))
$$;

select app.offer('public.juriva_books(uuid)', 'authenticated');

create or replace function public.juriva_open_project(p_matter_id uuid) returns uuid language plpgsql set search_path = '' as $$
declare
  v_matter public.juriva_matters;
  v_company uuid;
  v_contact uuid;
begin
  select * into v_matter from public.juriva_matters where id = p_matter_id for update;
  select company_id, contact_id into v_company, v_contact from public.ledgra_projects where id = v_matter.project_id;
  if v_contact is not null then return v_matter.project_id; end if;
  v_company := coalesce(v_company, app.juriva_books(v_matter.workspace_id));
  if v_company is null then
    raise exception 'Set up the books of your company first.' using errcode = 'PT409', detail = 'company';
  end if;
  perform app.require_finance(v_company, 'sales.edit');
  if v_matter.client <> '' then
    select id into v_contact from public.ledgra_contacts
    where company_id = v_company and lower(name) = lower(left(v_matter.client, 120)) and contact_type <> 'vendor' order by created_at, id limit 1;
    if v_contact is null then
      insert into public.ledgra_contacts (company_id, name, contact_type, email)
      select v_company, left(v_matter.client, 120), 'customer',
        (select email from public.juriva_parties where matter_id = v_matter.id and role = 'client' order by position, created_at, id limit 1)
      returning id into v_contact;
    end if;
  end if;
  if v_matter.project_id is null then
    insert into public.ledgra_projects (company_id, name, contact_id)
    values (v_company, left(v_matter.matter_number || ' ' || v_matter.title, 200), v_contact) returning id into v_matter.project_id;
    update public.juriva_matters set project_id = v_matter.project_id where id = p_matter_id;
  else
    update public.ledgra_projects set contact_id = v_contact where id = v_matter.project_id and contact_id is null;
  end if;
  return v_matter.project_id;
end $$;

select app.offer('public.juriva_open_project(uuid)', 'authenticated');

create or replace function app.juriva_time(e public.ledgra_time_entries, p_matter_id uuid, p_title text) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object('id', e.id, 'matter_id', p_matter_id, 'matter', p_title, 'user_id', e.user_id, 'date', e.date,
    'description', coalesce(e.description, ''), 'duration_minutes', e.hours * 60, 'billable', e.is_billable, 'rate', e.rate,
    'billed', e.invoice_id is not null)
$$;

create or replace function public.juriva_hours(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  -- First by their days, which are few: by matters, each entry of all years would be looked at.
  with dated as materialized (
    select id, project_id, date, hours, is_billable, hours * rate as worth, invoice_id is null as is_open from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null
  ), worked as materialized (
    select d.*, m.id as matter_id, m.title from dated d join public.juriva_matters m on m.project_id = d.project_id where m.workspace_id = p_workspace_id
  ), matters as materialized (
    select matter_id, title, count(*) as n, sum(hours) as hours, coalesce(sum(worth) filter (where is_billable), 0) as value, max(date) as latest
    from worked group by 1, 2 order by latest desc, title, matter_id limit 60
  ), own as materialized (
    select matter_id, jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id) as entries
    from (select w.id, w.matter_id, w.title, row_number() over (partition by w.matter_id order by w.date desc, w.id) as place
      from worked w where matter_id in (select matter_id from matters)) w
    join public.ledgra_time_entries e on e.id = w.id where place <= 5 group by 1
  )
  select jsonb_build_object(
    'count', count(*), 'minutes', coalesce(sum(hours), 0) * 60, 'billable_minutes', coalesce(sum(hours) filter (where is_billable), 0) * 60,
    'value', coalesce(sum(worth) filter (where is_billable), 0), 'unbilled', coalesce(sum(worth) filter (where is_billable and is_open), 0),
    'entries', (select coalesce(jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id), '[]')
      from (select id, matter_id, title from worked order by date desc, id limit 200) w join public.ledgra_time_entries e on e.id = w.id),
    'matters', (select coalesce(jsonb_agg(jsonb_build_object('id', matter_id, 'title', title, 'count', n, 'minutes', hours * 60, 'value', value,
        'entries', entries) order by latest desc, title, matter_id), '[]')
      from matters join own using (matter_id)))
  from worked
$$;

select app.offer('public.juriva_hours(uuid,date,date)', 'authenticated');

create or replace function public.juriva_invoices(p_workspace_id uuid, p_matter_id uuid default null, p_status text default null, p_limit int default 60)
returns table (id uuid, invoice_number text, client text, matter_id uuid, matter text, status text, total numeric, paid numeric, due_date date, currency text)
language sql stable set search_path = '' as $$
  with billed as materialized (
    select l.invoice_id, min(m.id::text)::uuid as matter_id from public.juriva_matters m join public.ledgra_invoice_lines l on l.project_id = m.project_id
    where m.workspace_id = p_workspace_id and (p_matter_id is null or m.id = p_matter_id) group by 1
  )
  select i.id, i.invoice_number, c.name, m.id, m.title, s.status, i.total, i.amount_paid, i.due_date, i.currency
  from billed b join public.ledgra_invoices i on i.id = b.invoice_id join public.juriva_matters m on m.id = b.matter_id
  left join public.ledgra_contacts c on c.id = i.contact_id
  cross join lateral (select case when i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and i.due_date < app.workspace_day(p_workspace_id)
    then 'overdue' else i.status end as status) s
  where p_status is null or s.status = p_status
  order by i.issue_date desc, i.invoice_number desc limit least(p_limit, 1000)
$$;

select app.offer('public.juriva_invoices(uuid,uuid,text,int)', 'authenticated');

create or replace function public.juriva_workload(p_workspace_id uuid) returns table (user_id uuid, hours numeric, matters int)
language sql stable set search_path = '' as $$
  with worked as (
    select e.user_id, sum(e.hours) as hours from public.ledgra_time_entries e
    where e.company_id = (select app.juriva_books(p_workspace_id)) and e.date >= (select date_trunc('week', app.workspace_day(p_workspace_id))::date) and e.timer_started_at is null group by 1
  ), led as (
    select responsible_id as user_id, count(*)::int as matters from public.juriva_matters
    where workspace_id = p_workspace_id and status <> 'closed' and responsible_id is not null group by 1
  )
  select user_id, coalesce(w.hours, 0), coalesce(l.matters, 0) from worked w full join led l using (user_id) order by 2 desc, 3 desc, 1 limit 12
$$;

select app.offer('public.juriva_workload(uuid)', 'authenticated');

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
  "examora": {
    "defaultTimeLimit": 60,
    "defaultPassingScore": 70,
    "scoringMethod": "percentage",
    "randomizeQuestions": true,
    "showResultsToCandidate": false,
    "autoCloseAfterDays": 30,
    "companyName": "",
    "accentColor": "#f59e0b",
    "customWelcome": "Welcome to our assessment. Take your time and good luck!",
    "tabDetection": true,
    "copyPasteBlock": false,
    "rightClickBlock": false,
    "fullscreenEnforce": false,
    "webcamProctoring": false,
    "browserFingerprint": true,
    "senderName": "",
    "replyTo": "",
    "sendReminders": true,
    "reminderDays": 3,
    "retentionDays": 365,
    "autoDeleteExpired": false
  },
  "examora_letters": {
    "assessment_invite": {
      "label": "Assessment Invitation",
      "category": "Invitation",
      "subject": "You''re Invited: {{assessment_name}} Assessment",
      "body": "Hi {{candidate_name}},\n\nAs part of your application, we would like you to take our {{assessment_name}} assessment.\n\nWhat to expect:\n• It takes about {{duration}} minutes.\n• You choose when to begin, and the clock starts only then.\n• A steady internet connection helps. If yours breaks off, your answers wait on your device.\n\n{{assessment_link}}\n\nIf anything is unclear, just answer this letter.\n\nGood luck,\n{{company_name}} Hiring Team"
    },
    "reminder": {
      "label": "Friendly Reminder",
      "category": "Reminder",
      "subject": "Reminder: Complete Your {{assessment_name}} Assessment",
      "body": "Hi {{candidate_name}},\n\nYour {{assessment_name}} assessment is still waiting for you. You can take it until {{deadline}}.\n\n{{assessment_link}}\n\nDoes something keep you from it? Answer this letter, and we will help.\n\nKind regards,\n{{company_name}} Hiring Team"
    },
    "thank_you": {
      "label": "Assessment Completed — Thank You",
      "category": "Follow-up",
      "subject": "Thank you for completing your assessment",
      "body": "Hi {{candidate_name}},\n\nThank you for taking the {{assessment_name}} assessment. We will look at your answers shortly and get back to you.\n\nKind regards,\n{{company_name}} Hiring Team"
    },
    "next_steps": {
      "label": "Next Steps",
      "category": "Follow-up",
      "subject": "Next Steps in Your Application — {{company_name}}",
      "body": "Hi {{candidate_name}},\n\nThank you for completing the assessment. We have looked at your results and would like to talk with you.\n\nWhen could you take a call in the coming week? Answer with a few times that suit you.\n\nLooking forward to it,\n{{company_name}} Hiring Team"
    },
    "offer": {
      "label": "Congratulations",
      "category": "Decision",
      "subject": "Congratulations, {{candidate_name}}! 🎉",
      "body": "Dear {{candidate_name}},\n\nWe would like to offer you the position. Your assessment results impressed us.\n\nThe formal offer letter follows shortly.\n\nWarm regards,\n{{company_name}} Hiring Team"
    },
    "rejection": {
      "label": "Thank You",
      "category": "Decision",
      "subject": "Update on Your Application — {{company_name}}",
      "body": "Dear {{candidate_name}},\n\nThank you for your time and your interest in us. We have decided to go on with other candidates.\n\nPlease apply again when another position fits you. We will keep your profile on file.\n\nAll the best,\n{{company_name}} Hiring Team"
    }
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
  },
  "juriva": {
    "matters": {
      "prefix": "M"
    },
    "hours": {
      "week": "40"
    },
    "reminders": {
      "days": "7, 1, 0",
      "mail": true
    },
    "portal": {
      "name": ""
    }
  }
}'::jsonb
$$;
set check_function_bodies = on;
-- End of the functions.
