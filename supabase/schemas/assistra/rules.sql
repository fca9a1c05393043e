-- Lets the workspace's rules for something that happened act on a ticket, each where its conditions hold at this moment.
create or replace function app.assistra_start_rules(p_ticket public.assistra_tickets, p_event text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_automation_rules;
  v_holds boolean;
  v_id uuid;
  v_round constant int := app.rule_round();
begin
  if v_round is null then return; end if;
  for v in
    select * from public.assistra_automation_rules
    where workspace_id = p_ticket.workspace_id and trigger_event = p_event and is_enabled order by position, id
  loop
    begin
      execute format('select exists (select from public.assistra_tickets r where id = $1 and %s)',
        app.filter_sql('public.assistra_tickets', jsonb_build_object('conditions', app.list(v.conditions)))) into v_holds using p_ticket.id;
    exception when others then
      -- A rule's fault must not keep a customer's mail from coming in.
      raise warning 'The conditions of the rule % can''t be asked: %', v.id, sqlerrm;
      v_holds := false;
    end;
    continue when not v_holds or not app.knows_conditions(v.conditions);
    insert into public.assistra_runs (workspace_id, ticket_id, rule_id, name, actions, round, chain_id)
    values (p_ticket.workspace_id, p_ticket.id, v.id, v.name, app.list(v.actions), v_round, app.rule_chain())
    on conflict (chain_id, rule_id, ticket_id) do nothing returning id into v_id;
    continue when v_id is null;
    perform public.schedule_work('assistra-run', jsonb_build_object('run_id', v_id, 'lane', p_ticket.id));
  end loop;
end $$;

-- Does what a rule says to its ticket, all of it or nothing, and writes down that it was done.
create or replace function public.assistra_settle_run(p_run_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_runs;
  v_hint text;
  v_left text;
begin
  select * into v from public.assistra_runs where id = p_run_id and status = 'active' for update;
  if v.id is null then return; end if;
  perform app.follow_rule(v.chain_id, v.round), set_config('app.actor', format('Rule “%s”', v.name), true);
  begin
    perform app.assistra_act(v.ticket_id, v.actions, null);
    select app.person_label(named) into v_left from jsonb_array_elements(v.actions) a, app.as_id(a ->> 'value') named
    where a ->> 'type' = 'assign' and named <> all (app.assistra_agents(v.workspace_id)) limit 1;
    update public.assistra_runs set status = 'completed', error = v_left || ' may not have tickets any more.' where id = v.id;
    perform app.notify(t, 'failed', app.assistra_admins(v.workspace_id), jsonb_build_object('severity', 'warning',
      'notice', format('The rule “%s” assigns tickets to %s, who may not have any more', v.name, v_left)))
    from public.assistra_tickets t where id = v.ticket_id and v_left is not null;
  exception
    when sqlstate 'PT429' then
      get stacked diagnostics v_hint = pg_exception_hint;
      if v_hint = 'tomorrow' and v.created_at > now() - interval '7 days' then
        update public.assistra_runs set error = sqlerrm where id = v.id;
        perform public.schedule_work('assistra-run', jsonb_build_object('run_id', v.id, 'lane', v.ticket_id), now() + interval '1 hour');
      else
        -- This address got several letters already: a machine may be answering.
        update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      end if;
    when others then
      update public.assistra_runs set status = 'failed', error = sqlerrm where id = v.id;
      perform app.notify(t, 'failed', app.assistra_admins(v.workspace_id), jsonb_build_object(
        'notice', format('The rule “%s” stopped', v.name), 'message', sqlerrm, 'severity', 'warning'))
      from public.assistra_tickets t where id = v.ticket_id;
  end;
  perform app.follow_rule(), set_config('app.actor', '', true);
end $$;
select app.offer('public.assistra_settle_run(uuid)', 'service_role');

-- Looks after what time alone brings: missed deadlines, scheduled answers, surveys, and mail to those who watch. Gives
-- way after some hundred of a kind, and goes on at once.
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
        (select name from public.workspaces where id = v_ticket.workspace_id), true, app.assistra_link(v_ticket, 'survey'), v_ticket.survey_email);
      insert into public.assistra_csat_surveys (workspace_id, ticket_id, contact_name, letter_id)
      select v_ticket.workspace_id, v_ticket.id, (select name from public.assistra_contacts where id = v_ticket.contact_id), v_letter
      where v_letter is not null on conflict (ticket_id) do nothing;
      update public.assistra_tickets set survey_due_at = null, survey_email = null where id = v_ticket.id;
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

create or replace function app.assistra_plan_message() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('assistra-pass', new.scheduled_for);
  return null;
end $$;
