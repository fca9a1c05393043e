-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.examora_paper(p_assessment public.examora_assessments) returns public.examora_papers
language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_papers;
  v_shown jsonb;
  v_key jsonb;
  v_ids uuid[];
  v_digest text;
begin
  with part as (
    select t.id, t.title || case when count(*) over (partition by t.title order by n) > 1 then format(' (%s)', n) else '' end as title,
      t.duration_minutes, t.settings, n, coalesce(app.as_number(p ->> 'weight'), 1) as weight
    from jsonb_array_elements(p_assessment.tests) with ordinality e (p, n) join public.examora_tests t
      on t.id = app.as_id(p ->> 'test_id') and t.workspace_id = p_assessment.workspace_id
  ), question as (
    select q.id, q.test_id, q.position, k.key || jsonb_build_object('section', q.test_id, 'text', q.content ->> 'text') as key,
      jsonb_build_object('id', q.id, 'type', q.type, 'kind', k.key ->> 'kind', 'points', k.key -> 'points', 'isMultiple', jsonb_array_length(k.key -> 'right') > 1,
        'content', (select coalesce(jsonb_object_agg(name, q.content -> name), '{}')
          from unnest('{text,image,alt,columns,low,high,language,starter_code,examples}'::text[]) name where q.content ? name),
        -- The stored order of a ranking is its solution. Untouched it counts as unanswered, so it never comes as it should be.
        'options', (select coalesce(jsonb_agg(jsonb_build_object('id', o.id, 'label', o.label) order by case when q.type <> 'ranking' then o.position when k.is_sorted then -o.position else 0 end, o.id), '[]')
          from public.examora_question_options o where o.question_id = q.id and q.type <> 'numeric')) as shown
    from public.examora_questions q
    cross join lateral (select key, key -> 'order' = (select jsonb_agg(option order by option::uuid) from jsonb_array_elements_text(key -> 'order') e (option)) as is_sorted
      from app.examora_key(q) key) k where q.test_id in (select id from part)
  )
  select jsonb_build_object(
      'minutes', coalesce(p_assessment.time_limit, (select sum(duration_minutes) from part)),
      'sections', (select jsonb_agg(jsonb_build_object('id', p.id, 'title', p.title, 'isShuffled', coalesce(p.settings -> 'randomize', 'false'),
        'questions', (select coalesce(jsonb_agg(q.shown order by q.position, q.id), '[]') from question q where q.test_id = p.id)) order by n) from part p)),
    jsonb_build_object('pass', p_assessment.passing_score, 'method', app.examora_setting(p_assessment.workspace_id, 'scoringMethod'),
      'sections', (select jsonb_agg(jsonb_build_object('id', id, 'title', title, 'weight', weight) order by n) from part),
      'questions', (select coalesce(jsonb_object_agg(id, key), '{}') from question)),
    array(select id from question order by id)
  into v_shown, v_key, v_ids;
  v_digest := md5(v_shown::text || v_key::text);
  select * into v from public.examora_papers where assessment_id = p_assessment.id and digest = v_digest order by created_at limit 1;
  if v.id is null then
    insert into public.examora_papers (workspace_id, assessment_id, shown, key, question_ids, digest)
    values (p_assessment.workspace_id, p_assessment.id, v_shown, v_key, v_ids, v_digest) returning * into v;
  end if;
  return v;
end $$;

create or replace function app.examora_logo(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select nullif(app.examora_setting(p_workspace_id, 'logo'), '') where app.examora_setting(p_workspace_id, 'showLogo') = 'true'
$$;

create or replace function app.examora_visit(i public.examora_invitations) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_closed text;
  v_shows boolean;
  v jsonb;
begin
  select * into a from public.examora_assessments where id = i.assessment_id;
  v_closed := app.examora_closed(i, a);
  if v_closed is not null then return jsonb_build_object('state', 'closed', 'reason', v_closed); end if;
  -- A result is for the candidate where each of the tests allows it.
  select bool_and(coalesce(settings ->> 'show_results', 'false') = 'true') into v_shows
  from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p);
  v := jsonb_build_object(
    'id', i.id, 'workspace_id', i.workspace_id, 'title', a.title, 'description', a.description,
    'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(i.workspace_id, 'companyName'), ''),
      (select name from public.workspaces where id = i.workspace_id)),
    'color', coalesce(a.branding ->> 'color', app.examora_setting(i.workspace_id, 'accentColor')), 'logo', app.examora_logo(i.workspace_id),
    'name', (select name from public.examora_candidates where id = i.candidate_id), 'now', clock_timestamp(),
    'notes', app.examora_notes(a),
    'request', (select jsonb_build_object('status', status, 'accommodations', accommodations, 'note', notes)
      from public.examora_requests where invitation_id = i.id order by requested_at desc limit 1),
    'granted', (select coalesce(jsonb_agg(distinct name), '[]') from public.examora_requests r, unnest(accommodations) name where invitation_id = i.id and status = 'approved'));
  if i.status in ('sent', 'opened') then
    return v || jsonb_build_object('state', case when a.scheduled_start > now() then 'early' else 'ready' end, 'starts_at', a.scheduled_start,
      'expires_at', least(i.expires_at, a.scheduled_end), 'welcome', coalesce(nullif(a.welcome_message, ''), app.examora_setting(i.workspace_id, 'customWelcome')),
      'minutes', (select case when not coalesce(bool_or(r.is_unlimited), false) then round(t.minutes * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes) end
        from (select coalesce(a.time_limit, (select sum(duration_minutes) from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))) as minutes) t
        left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved' group by t.minutes),
      'sections', (select jsonb_agg(jsonb_build_object('title', t.title, 'questions', t.question_count) order by n)
        from jsonb_array_elements(a.tests) with ordinality e (p, n) join public.examora_tests t on t.id::text = p ->> 'test_id'));
  elsif app.examora_is_over(i) then
    return v || jsonb_build_object('state', 'done', 'completion', a.completion_message, 'ended_by', coalesce(i.ended_by, 'time'),
      'result', case when (v_shows or app.examora_setting(i.workspace_id, 'showResultsToCandidate') = 'true') and i.score is not null
        then jsonb_build_object('percentage', i.score, 'passed', i.passed) end);
  end if;
  return v || jsonb_build_object('state', 'running', 'ends_at', i.ends_at,
    'paper', (select shown from public.examora_papers where id = i.paper_id),
    'answers', (select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id));
end $$;

create or replace function public.examora_practice(p_code text, p_network text, p_answers jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_paper public.examora_papers;
begin
  select * into a from public.examora_assessments where practice_code = p_code and status <> 'archived';
  if a.id is null or not app.let_visitor('practice ' || a.id, p_network, 1000) then return null; end if;
  v_paper := app.examora_paper(a);
  if p_answers is null then
    return jsonb_build_object('state', 'practice', 'id', a.id, 'workspace_id', a.workspace_id, 'title', a.title, 'description', a.description, 'color', a.branding ->> 'color',
      'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(a.workspace_id, 'companyName'), ''),
        (select name from public.workspaces where id = a.workspace_id)), 'logo', app.examora_logo(a.workspace_id), 'paper', v_paper.shown);
  end if;
  return app.examora_sum(v_paper.key, (
    select coalesce(jsonb_object_agg(id, app.examora_points(q, p_answers -> id)), '{}') from jsonb_each(v_paper.key -> 'questions') e (id, q)));
end $$;

select app.offer('public.examora_practice(text,text,jsonb)', 'service_role');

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
    "showLogo": true,
    "logo": "",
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
