-- The next day's look at who is to be reminded, for as long as an agreement waits.
create or replace function app.schedule_reminders(p_document_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('inkseal-reminders', jsonb_build_object('document_id', id),
    now() + interval '1 day', format('%s %s', id, current_date))
  from public.inkseal_documents d where id = p_document_id and status in ('pending', 'in_progress')
    and exists (select from public.inkseal_reminder_schedules where document_id = d.id and is_enabled)
$$;

create or replace function app.follow_reminder_schedule() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.schedule_reminders(new.document_id);
  return null;
end $$;

-- When a person wants to be written to, if something happens now.
create or replace function app.mail_time(p_preferences public.inkseal_notification_preferences, p_now timestamptz default now())
returns timestamptz language plpgsql stable set search_path = '' as $$
declare
  v_zone text := p_preferences.timezone;
  v_here timestamp;
  v_start time := p_preferences.quiet_hours_start;
  v_end time := p_preferences.quiet_hours_end;
  v_morning timestamp;
begin
  begin
    v_here := p_now at time zone v_zone;
  exception when invalid_parameter_value then
    v_zone := 'UTC';
    v_here := p_now at time zone v_zone;
  end;
  v_morning := date_trunc('day', v_here) + interval '8 hours';
  case p_preferences.digest_frequency
    when 'never' then return null;
    when 'daily' then v_here := v_morning + case when v_here >= v_morning then interval '1 day' else interval '0' end;
    when 'weekly' then
      v_morning := date_trunc('week', v_here) + interval '8 hours';
      v_here := v_morning + case when v_here >= v_morning then interval '7 days' else interval '0' end;
    else
      if v_start < v_end and v_here::time >= v_start and v_here::time < v_end
        or v_start > v_end and (v_here::time >= v_start or v_here::time < v_end) then
        v_here := date_trunc('day', v_here) + v_end
          + case when v_start > v_end and v_here::time >= v_start then interval '1 day' else interval '0' end;
      end if;
  end case;
  return v_here at time zone v_zone;
end $$;

create or replace function app.plan_notice_mail() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_preferences public.inkseal_notification_preferences;
begin
  select * into v_preferences from public.inkseal_notification_preferences where user_id = new.user_id;
  if v_preferences.id is null then
    select * into v_preferences from jsonb_populate_record(null::public.inkseal_notification_preferences,
      '{"email_on_signed": true, "email_on_completed": true, "email_on_declined": true, "email_on_viewed": false,
        "email_on_comment": true, "email_on_expired": true, "email_on_assigned": true, "email_on_failed": true, "digest_frequency": "instant",
        "timezone": "UTC"}');
  end if;
  if coalesce((to_jsonb(v_preferences) ->> ('email_on_' || new.type))::boolean, false) then
    new.mail_at := app.mail_time(v_preferences);
    -- Whatever is due for one person at the same time goes out as one letter.
    if new.mail_at is not null then
      perform public.schedule_work('inkseal-notice-mail', jsonb_build_object('user_id', new.user_id, 'lane', new.user_id),
        new.mail_at, format('%s %s', new.user_id, new.mail_at));
    end if;
  end if;
  return new;
end $$;

-- Tells those of a workspace whom something concerns; where none of them is left, whoever runs the workspace.
create or replace function app.tell_signing_people(
  p_workspace_id uuid, p_people uuid[], p_type text, p_title text, p_text text default null, p_document_id uuid default null
) returns void language sql set search_path = '' as $$
  with editors as (
    select user_id, role from public.workspace_members
    where workspace_id = p_workspace_id and role in ('owner', 'admin', 'editor')
  ), concerned as (
    select user_id from editors where user_id = any (p_people)
  )
  insert into public.inkseal_notifications (workspace_id, user_id, document_id, type, title, description, document_name)
  select p_workspace_id, p.user_id, d.id, p_type, p_title, p_text, d.title
  from (
    select user_id from concerned
    union select user_id from editors where role in ('owner', 'admin') and not exists (select from concerned)
  ) p left join public.inkseal_documents d on d.id = p_document_id
$$;

-- A webhook's message that was given up is told to those who look after webhooks.
create or replace function app.tell_of_delivery() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_signing_people(new.workspace_id, '{}', 'failed',
    format('“%s” no longer reaches its webhook', w.name),
    format('%s (%s). It can be sent again under “Webhooks”.', new.error, new.event),
    (select id from public.inkseal_documents where id::text = new.payload #>> '{agreement,id}'))
  from public.inkseal_webhooks w where w.id = new.webhook_id;
  return null;
end $$;

-- What the backend has given up concerns the agreement's owner, or whoever runs the workspace.
create or replace function app.tell_of_given_up() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_document public.inkseal_documents;
  v_run public.inkseal_workflow_runs;
begin
  select * into v_document from public.inkseal_documents where id::text = new.payload ->> 'document_id';
  if new.kind = 'inkseal-workflow' then
    update public.inkseal_workflow_runs set status = 'failed'
    where id::text = new.payload ->> 'run_id' and status = 'running' returning * into v_run;
    if v_run.id is not null then perform app.tell_of_run(v_run, new.last_error); end if;
  elsif v_document.id is not null then
    perform app.tell_signing_people(v_document.workspace_id, array[coalesce(v_document.owner_id, v_document.created_by)],
      'failed', case new.kind
        when 'inkseal-scheduled-send' then 'It could not be sent at its time'
        when 'inkseal-next-signer' then 'The next signer could not be written to'
        when 'inkseal-seal' then 'The signed file could not be made'
        when 'inkseal-copy' then format('%s got no copy of the signed file', coalesce(new.payload ->> 'email', 'Someone'))
        when 'inkseal-reminders' then 'Its signers could not be reminded'
        when 'inkseal-integration' then 'A connected service could not be told'
        else 'Something that runs by itself has failed' end, new.last_error, v_document.id);
  end if;
  return null;
end $$;
