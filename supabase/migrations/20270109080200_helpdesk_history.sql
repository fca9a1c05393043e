-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.assistra_tell(assistra_tickets,uuid[],text,text,text);

drop function app.assistra_log(assistra_tickets,text,text,text,text);

drop function app.assistra_is_quiet();

drop function app.assistra_tell_watchers(assistra_tickets,text,text,uuid[]);

drop function app.remind(anyelement,text,uuid[],jsonb);

create or replace function app.assistra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.assistra_messages;
  v_ticket public.assistra_tickets;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_ticket from public.assistra_tickets where id = app.assistra_ticket_of(v.id);
    continue when v_ticket.id is null;
    if v.event = 'replied' then
      perform app.assistra_receive(v_ticket, v.e || jsonb_build_object('letter_id', v.id, 'mail_id', v.e -> 'message_id', 'email', v.e -> 'from'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.assistra_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000)
      where letter_id = v.id returning * into v_message;
      if v_message.id is not null and v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.notify(v_ticket, 'failed', case when v_message.sender_id = any (app.assistra_agents(v_ticket.workspace_id))
            then array[v_message.sender_id] else app.assistra_responsible(v_ticket) end, jsonb_build_object(
          'notice', format(case v.event when 'uncertain' then 'An answer in #%s may not have arrived' else 'An answer in #%s did not arrive' end,
            v_ticket.ticket_number), 'message', v.e ->> 'error', 'severity', 'warning'));
      end if;
    end if;
  end loop;
end $$;

create or replace function public.assistra_note_reading(p_mailbox_id uuid, p_has_more boolean, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_former public.assistra_mailboxes;
begin
  select * into v_former from public.assistra_mailboxes where id = p_mailbox_id for update;
  if v_former.id is null then return; end if;
  update public.assistra_mailboxes set error = left(p_error, 1000),
    read_at = case when p_error is null then now() else read_at end,
    failed_since = case when p_error is not null then coalesce(failed_since, now()) end
  where id = p_mailbox_id;
  if p_error is not null and v_former.failed_since < now() - interval '10 minutes' and v_former.failed_since > now() - interval '12 minutes' then
    perform app.notify(v_former, 'failed', app.assistra_admins(v_former.workspace_id), jsonb_build_object(
      'notice', 'Mail from customers can’t be read', 'message', p_error, 'severity', 'warning'));
  end if;
  perform app.wake_work('assistra-mailbox', now() + case when p_has_more then interval '0' else interval '45 seconds' end,
    jsonb_build_object('mailbox_id', p_mailbox_id, 'lane', p_mailbox_id));
end $$;

select app.offer('public.assistra_note_reading(uuid,boolean,text)', 'service_role');

create or replace function app.assistra_follow_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_is_first boolean;
  v_asked uuid[];
begin
  select * into v_ticket from public.assistra_tickets where id = new.ticket_id for update;
  v_is_first := v_ticket.created_at = now();
  if new.is_internal then
    v_asked := app.people_named(new.workspace_id, new.body);
    perform app.happened(v_ticket, 'note', app.assistra_watching(v_ticket, v_asked || v_ticket.assignee_id), jsonb_build_object(
      'notice', format('A note was written in #%s', v_ticket.ticket_number)));
    perform app.notify(v_ticket, 'mention', v_asked, jsonb_build_object(
      'notice', format('%s asks you in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number), 'message', new.body));
    perform app.notify(v_ticket, 'note', array(select v_ticket.assignee_id except select unnest(v_asked)), jsonb_build_object(
      'notice', format('%s wrote a note in #%s', coalesce(new.sender_name, 'A rule'), v_ticket.ticket_number)));
  elsif new.sender_type = 'customer' then
    -- Machines open nothing again, and nobody has to answer them.
    if new.is_automatic or v_is_first then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then status else 'open' end,
      waiting_since = coalesce(waiting_since, now()), snoozed_until = null
    where id = v_ticket.id returning * into v_ticket;
    perform app.notify(v_ticket, 'reply', array(
        select unnest(app.assistra_responsible(v_ticket))
        -- They hear of it below.
        except select user_id from public.assistra_ticket_watchers where ticket_id = v_ticket.id and user_id is distinct from v_ticket.assignee_id),
      jsonb_build_object('notice', format('%s answered in #%s', coalesce(new.sender_name, 'The customer'), v_ticket.ticket_number)));
    perform app.notify(v_ticket, 'reply', app.assistra_watching(v_ticket, array[v_ticket.assignee_id]), jsonb_build_object(
      'notice', format('The customer answered in #%s', v_ticket.ticket_number)));
    perform app.assistra_start_rules(v_ticket, 'customer_replied');
  else
    perform app.assistra_send(new.id);
    -- Only a person's answer is one.
    if new.is_automatic then return null; end if;
    update public.assistra_tickets set
      status = case when status = 'new' then 'open' else status end,
      first_response_at = coalesce(first_response_at, now()), waiting_since = null
    where id = v_ticket.id;
    perform app.notify(v_ticket, 'answer', app.assistra_watching(v_ticket), jsonb_build_object(
      'notice', format('%s answered the customer in #%s', new.sender_name, v_ticket.ticket_number)));
    perform app.assistra_start_rules(v_ticket, 'agent_replied');
  end if;
  return null;
end $$;

create or replace function app.assistra_watching(p_ticket public.assistra_tickets, p_but uuid[] default '{}') returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare v_users uuid[];
begin
  with told as (
    update public.assistra_ticket_watchers
    set news = news + 1, mail_due_at = coalesce(mail_due_at, now() + interval '5 minutes')
    where ticket_id = p_ticket.id and user_id is distinct from auth.uid() and user_id <> all (array_remove(p_but, null))
    returning user_id
  )
  select array_agg(user_id) into v_users from told;
  if v_users is not null then perform app.wake_work('assistra-pass', now() + interval '5 minutes'); end if;
  return v_users;
end $$;

create or replace function app.assistra_admins(p_workspace_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select array_agg(user_id) from public.workspace_members where workspace_id = p_workspace_id and app.role_rank(role) >= app.role_rank('admin')
$$;

create or replace function app.assistra_touch_article() returns trigger language plpgsql set search_path = '' as $$
begin
  if not app.is_quiet() then new.updated_at := now(); end if;
  return new;
end $$;

create or replace function public.assistra_settle_run(p_run_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.assistra_runs;
begin
  select * into v from public.assistra_runs where id = p_run_id and status = 'active' for update;
  if v.id is null then return; end if;
  perform set_config('app.round', v.round::text, true), set_config('app.actor', format('Rule “%s”', v.name), true);
  begin
    perform app.assistra_act(v.ticket_id, v.actions, null);
    update public.assistra_runs set status = 'completed' where id = v.id;
  exception
    when sqlstate 'PT429' then
      -- This address got several letters already: a machine may be answering.
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
    when others then
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      perform app.notify(t, 'failed', app.assistra_admins(v.workspace_id), jsonb_build_object(
        'notice', format('The rule “%s” stopped', v.name), 'message', sqlerrm, 'severity', 'warning'))
      from public.assistra_tickets t where id = v.ticket_id;
  end;
  perform set_config('app.round', '', true), set_config('app.actor', '', true);
end $$;

select app.offer('public.assistra_settle_run(uuid)', 'service_role');

create or replace function public.assistra_pass() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_ticket public.assistra_tickets;
  v_letter uuid;
begin
  for v in
    with missed as (
      select id, coalesce(first_response_at is null and first_response_missed_at is null and first_response_due <= now(), false) as is_first
      from public.assistra_tickets
      where paused_at is null and (
        first_response_at is null and first_response_missed_at is null and first_response_due <= now()
        or resolution_missed_at is null and resolution_due <= now())
      order by id limit 300 for update skip locked
    )
    update public.assistra_tickets t set
      first_response_missed_at = case when is_first then now() else first_response_missed_at end,
      resolution_missed_at = case when resolution_missed_at is null and resolution_due <= now() then now() else resolution_missed_at end
    from missed where t.id = missed.id returning t.id, is_first
  loop
    select * into v_ticket from public.assistra_tickets where id = v.id;
    perform app.happened(v_ticket, case when v.is_first then 'first_response_missed' else 'resolution_missed' end, app.assistra_responsible(v_ticket),
      jsonb_build_object('notice', format('#%s waits too long', v_ticket.ticket_number), 'severity', 'warning'));
    perform app.assistra_start_rules(v_ticket, 'deadline_missed');
  end loop;

  for v in
    select * from public.assistra_scheduled_messages where status = 'pending' and coalesce(retry_at, scheduled_for) <= now()
    order by coalesce(retry_at, scheduled_for) limit 300 for update skip locked
  loop
    begin
      if v.sender_id is null or v.sender_id <> all (app.assistra_agents(v.workspace_id)) then
        raise exception 'Whoever wrote this may not answer customers any more.' using errcode = '42501';
      end if;
      insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal)
      values (v.workspace_id, v.ticket_id, v.body, v.sender_id, v.sender_name, v.sender_email, v.is_internal);
      update public.assistra_scheduled_messages set status = 'sent', error = null where id = v.id;
    exception
      when sqlstate 'PT429' then
        update public.assistra_scheduled_messages set retry_at = now() + interval '1 hour', error = sqlerrm where id = v.id;
      when others then
        update public.assistra_scheduled_messages set status = 'failed', error = sqlerrm where id = v.id;
        select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
        perform app.notify(v_ticket, 'failed', app.assistra_responsible(v_ticket) || v.sender_id, jsonb_build_object(
          'notice', format('A scheduled answer in #%s was not sent', v_ticket.ticket_number), 'message', sqlerrm, 'severity', 'warning'));
    end;
  end loop;

  -- What was solved a month ago is over: it leaves everybody's list. An answer opens it again.
  update public.assistra_tickets set status = 'closed' where id in (
    select id from public.assistra_tickets where status = 'resolved' and resolved_at <= now() - interval '30 days'
    order by resolved_at limit 300 for update skip locked);

  for v_ticket in select * from public.assistra_tickets where survey_due_at <= now() order by survey_due_at limit 100 for update skip locked loop
    begin
      v_letter := app.assistra_write(v_ticket, 'survey ' || v_ticket.id,
        format(E'How content are you with our help on “%s”?\n\nOne press is enough:', v_ticket.subject),
        (select name from public.workspaces where id = v_ticket.workspace_id), true, app.assistra_link(v_ticket, 'survey'));
      insert into public.assistra_csat_surveys (workspace_id, ticket_id, contact_name, letter_id)
      select v_ticket.workspace_id, v_ticket.id, (select name from public.assistra_contacts where id = v_ticket.contact_id), v_letter
      where v_letter is not null on conflict (ticket_id) do nothing;
      update public.assistra_tickets set survey_due_at = null where id = v_ticket.id;
    exception when others then
      -- Nobody waits for a survey.
      update public.assistra_tickets set survey_due_at = case when sqlstate = 'PT429' then now() + interval '1 hour' end where id = v_ticket.id;
    end;
  end loop;

  for v in
    select w.id, w.news, w.ticket_id, u.email, m.user_id is not null as is_member
    from public.assistra_ticket_watchers w join auth.users u on u.id = w.user_id
    left join public.workspace_members m on m.user_id = w.user_id and m.workspace_id = w.workspace_id and m.role <> 'guest'
    where mail_due_at <= now() order by mail_due_at limit 100 for update of w skip locked
  loop
    begin
      select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
      if v.is_member then
        -- What was written stays here: a mail could be passed on.
        perform app.send_letter('assistra', v_ticket.workspace_id, v.email, jsonb_build_object(
          'is_automatic', true, 'subject', '{{subject}}',
          'fields', jsonb_build_object('subject', format('#%s %s', v_ticket.ticket_number, v_ticket.subject)),
          'html', format('<body><p>There is news in ticket #%s, which you watch (%s).</p><p><a href="{{suite_url}}/assistra/tickets/%s">Open the ticket</a></p></body>',
            v_ticket.ticket_number, v.news, v.ticket_id)));
      end if;
      update public.assistra_ticket_watchers set news = 0, mail_due_at = null where id = v.id;
    exception when others then
      update public.assistra_ticket_watchers set mail_due_at = now() + interval '1 hour' where id = v.id;
    end;
  end loop;

  perform app.wake_work('assistra-pass', (
    select case when min(at) is not null then greatest(min(at), now() + interval '10 seconds') end from (
      select min(first_response_due) as at from public.assistra_tickets
      where first_response_at is null and first_response_missed_at is null and paused_at is null
      union all select min(resolution_due) from public.assistra_tickets where resolution_missed_at is null and paused_at is null
      union all select min(coalesce(retry_at, scheduled_for)) from public.assistra_scheduled_messages where status = 'pending'
      union all select min(resolved_at) + interval '30 days' from public.assistra_tickets where status = 'resolved'
      union all select min(survey_due_at) from public.assistra_tickets where survey_due_at is not null
      union all select min(mail_due_at) from public.assistra_ticket_watchers where mail_due_at is not null) next));
end $$;

select app.offer('public.assistra_pass()', 'service_role');

create or replace function app.assistra_complete_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_stands constant boolean := new.status not in ('new', 'open');
  v_is_over constant boolean := new.status in ('resolved', 'closed');
  v_policy public.assistra_sla_policies;
begin
  if app.is_quiet() then return new; end if;
  new.updated_at := now();
  new.updated_by := auth.uid();
  if new.assignee_id is not null and (tg_op = 'INSERT' or new.assignee_id is distinct from old.assignee_id)
    and new.assignee_id <> all (app.assistra_agents(new.workspace_id))
  then
    raise exception 'Only people who may answer customers can have tickets.' using errcode = 'PT422';
  end if;

  if v_stands and new.paused_at is null then
    new.paused_at := now();
  elsif not v_stands and new.paused_at is not null then
    new.paused_for := new.paused_for + (now() - new.paused_at);
    new.paused_at := null;
  end if;
  new.resolved_at := case when v_is_over then coalesce(new.resolved_at, now()) end;
  new.closed_at := case when new.status = 'closed' then coalesce(new.closed_at, now()) end;
  if v_is_over then new.waiting_since := null; end if;

  if tg_op = 'INSERT' or new.priority <> old.priority or new.paused_for <> old.paused_for then
    select * into v_policy from public.assistra_sla_policies
    where workspace_id = new.workspace_id and priority = new.priority order by created_at, id limit 1;
    new.first_response_due := new.created_at + new.paused_for + v_policy.first_response_hours::float8 * interval '1 hour';
    new.resolution_due := new.created_at + new.paused_for + v_policy.resolution_hours::float8 * interval '1 hour';
  end if;

  if tg_op = 'INSERT' then return new; end if;
  if not v_is_over then
    new.survey_due_at := null;
  elsif old.status not in ('resolved', 'closed') then
    -- An hour later, for somebody may open it again.
    select now() + interval '1 hour' into new.survey_due_at
    from public.assistra_settings s join public.assistra_contacts c on c.id = new.contact_id
    where s.workspace_id = new.workspace_id and s.has_surveys and c.email is not null
      -- Only machines wrote: nobody is there to ask.
      and (new.created_by is not null or exists (
        select from public.assistra_messages where ticket_id = new.id and sender_type = 'customer' and not is_automatic))
      and not exists (select from public.assistra_csat_surveys where ticket_id = new.id);
  end if;
  return new;
end $$;

create or replace function app.assistra_follow_ticket() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.paused_at is null then
    perform app.wake_work('assistra-pass', least(
      case when new.first_response_at is null and new.first_response_missed_at is null then new.first_response_due end,
      case when new.resolution_missed_at is null then new.resolution_due end));
  end if;
  perform app.wake_work('assistra-pass', coalesce(new.survey_due_at, case when new.status = 'resolved' then new.resolved_at + interval '30 days' end));
  if tg_op = 'INSERT' or app.is_quiet() then return null; end if;

  if new.status <> old.status then
    update public.assistra_outside_links set expires_at = new.closed_at + interval '1 month'
    where ticket_id = new.id and kind = 'ticket';
    perform app.happened(new, case
      when new.status = 'resolved' then 'resolved'
      when old.status in ('resolved', 'closed') and new.status in ('new', 'open') then 'reopened'
      else 'status_change' end, app.assistra_watching(new), jsonb_build_object('from', old.status, 'to', new.status,
        'notice', format('Ticket #%s is %s', new.ticket_number, replace(new.status, '_', ' '))));
    perform app.assistra_start_rules(new, 'status_changed');
  end if;
  if new.priority <> old.priority then
    perform app.happened(new, 'priority_change', '{}', jsonb_build_object('from', old.priority, 'to', new.priority));
    perform app.assistra_start_rules(new, 'priority_changed');
  end if;
  if new.contact_id is distinct from old.contact_id then perform app.assistra_end_links(array[new.id]); end if;
  if new.assignee_id is distinct from old.assignee_id then
    perform app.happened(new, 'assignment', array[new.assignee_id], jsonb_build_object(
      'from', case when old.assignee_id is not null then app.person_label(old.assignee_id) end,
      'to', case when new.assignee_id is null then 'nobody' else app.person_label(new.assignee_id) end,
      'notice', format('Ticket #%s is yours now', new.ticket_number)));
    perform app.assistra_start_rules(new, 'assigned');
  end if;
  if new.tags <> old.tags then
    perform app.happened(new, 'tag_added', '{}', jsonb_build_object('to', tag)) from unnest(new.tags) tag where tag <> all (old.tags);
    perform app.happened(new, 'tag_removed', '{}', jsonb_build_object('from', tag)) from unnest(old.tags) tag where tag <> all (new.tags);
  end if;
  return null;
end $$;

create or replace function app.assistra_open_ticket(p_workspace_id uuid, p_ticket jsonb) returns public.assistra_tickets
language plpgsql security definer set search_path = '' as $$
declare
  v_ticket public.assistra_tickets;
  v_number int;
  v_priority constant text := coalesce(p_ticket ->> 'priority', 'medium');
  v_channel constant text := coalesce(nullif(p_ticket ->> 'channel', ''), 'email');
  v_tags constant text[] := array(
    select distinct trim(tag) from jsonb_array_elements_text(app.list(p_ticket -> 'tags')) tag where trim(tag) <> '');
begin
  -- Those who open tickets of one workspace take turns here: numbers have no gaps, and nobody gets two at once.
  insert into app.assistra_numbers as n (workspace_id, last_number) values (p_workspace_id, 1)
  on conflict (workspace_id) do update set last_number = n.last_number + 1 returning last_number into v_number;
  insert into public.assistra_tickets
    (workspace_id, ticket_number, subject, description, priority, channel, tags, contact_id, assignee_id, created_by, waiting_since)
  values (p_workspace_id, v_number, left(coalesce(nullif(trim(p_ticket ->> 'subject'), ''), '(no subject)'), 500),
    left(coalesce(p_ticket ->> 'description', ''), 20000), v_priority, v_channel, v_tags,
    app.assistra_contact(p_workspace_id, p_ticket -> 'contact'),
    coalesce(app.as_id(p_ticket ->> 'assignee_id'), app.assistra_route(p_workspace_id, v_channel, v_priority, v_tags)),
    auth.uid(), now())
  returning * into v_ticket;

  perform app.happened(v_ticket, 'created', '{}', jsonb_build_object('by', (select name from public.assistra_contacts where id = v_ticket.contact_id)));
  perform app.notify(v_ticket, 'created', app.assistra_responsible(v_ticket), jsonb_build_object(
    'notice', 'New ticket: ' || v_ticket.subject, 'message', format('#%s · %s priority via %s', v_number, v_priority, v_channel)));
  if p_ticket -> 'is_automatic' is distinct from 'true' then perform app.assistra_start_rules(v_ticket, 'ticket_created'); end if;
  return v_ticket;
end $$;

create or replace function app.happened(
  p_record anyelement, p_event text, p_people uuid[] default '{}', p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_records constant jsonb[] := app.records_in(p_record);
  v_workspace_id constant uuid := v_records[1] ->> 'workspace_id';
  v_actor constant text := nullif(current_setting('app.actor', true), '');
  v_actor_id constant uuid := case when v_actor is null then auth.uid() end;
  v_details constant jsonb := coalesce(p_details, '{}') - '{by,notice,notices,place,severity}'::text[];
  v_kind app.histories;
  v_present uuid[];
begin
  -- An update that left these columns as they were.
  if v_records = '{}' or v_details -> 'changes' = '{}' then return; end if;
  v_kind := app.history_kind(pg_typeof(p_record)::text);

  execute format('select array(select id from public.%I where id = any ($1))', v_kind.record_table)
  into v_present using array(select (r ->> 'id')::uuid from unnest(v_records) r);
  insert into public.history
    (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone)
  select v_workspace_id, split_part(v_kind.app, '/', 1), (r ->> v_kind.scope_column)::uuid, v_kind.record_table, (r ->> 'id')::uuid,
    left(r ->> v_kind.title_column, 500), p_event, v_actor_id,
    coalesce(v_actor, case when v_actor_id is null then p_details ->> 'by' else app.person_label(v_actor_id) end), v_details,
    (r ->> 'id')::uuid not in (select unnest(v_present))
  from unnest(v_records) with ordinality e (r, n) order by n;
  if app.is_quiet() then return; end if;

  perform app.add_notices(v_kind, v_records, p_event, p_people, p_details);
  if v_kind.tells is not null then
    perform app.tell_webhooks_of_each(split_part(v_kind.app, '/', 1), v_workspace_id, v_kind.called || '.' || p_event, array(
      select v_details || jsonb_build_object(v_kind.called, (
        select jsonb_object_agg(name, r -> name) from unnest(array['id', v_kind.title_column] || v_kind.tells) name))
      from unnest(v_records) r));
  end if;
  -- Rules come here.
  if to_regprocedure('app.start_rules(text,uuid,jsonb,text,jsonb)') is not null then
    perform app.start_rules(v_kind.app, v_workspace_id, r, p_event, v_details) from unnest(v_records) r;
  end if;
end $$;

create or replace function app.notify(
  p_record anyelement, p_event text, p_people uuid[], p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare v_records constant jsonb[] := app.records_in(p_record);
begin
  if v_records = '{}' or app.is_quiet() then return; end if;
  perform app.add_notices(app.history_kind(pg_typeof(p_record)::text), v_records, p_event, p_people, p_details);
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.keep_history('public.assistra_tickets', 'assistra', 'ticket', 'subject', 'tickets/{id}'),
  app.keep_history('public.assistra_mailboxes', 'assistra', 'mailbox', 'address', 'setup');

-- What was noted and told until now.
insert into public.history (workspace_id, app, record_table, record_id, record_title, event, actor_id, actor_name, details, created_at)
select a.workspace_id, 'assistra', 'assistra_tickets', a.ticket_id, t.subject, a.activity_type, a.actor_id, a.actor_name,
  jsonb_strip_nulls(jsonb_build_object('from', a.old_value, 'to', a.new_value)), a.created_at
from public.assistra_ticket_activity a join public.assistra_tickets t on t.id = a.ticket_id order by a.created_at, a.id;
drop table public.assistra_ticket_activity;

insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids, is_read, created_at)
select user_id, workspace_id, 'assistra', type, title, coalesce(body, ''), case when type in ('failed', 'deadline_missed') then 'warning' else 'info' end,
  'tickets/' || link, 'assistra_tickets', array_remove(array[app.as_id(link)], null), is_read, created_at
from public.assistra_notifications;
drop table public.assistra_notifications;
