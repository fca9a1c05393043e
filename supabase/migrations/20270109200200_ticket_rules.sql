-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.assistra_act(p_ticket_id uuid, p_actions jsonb, p_author uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_ticket public.assistra_tickets;
  v_value text;
  v_texts text[];
begin
  for v in select * from jsonb_array_elements(app.list(p_actions)) loop
    select * into v_ticket from public.assistra_tickets where id = p_ticket_id for update;
    v_value := v ->> 'value';
    v_texts := app.assistra_texts(v -> 'value');
    case v ->> 'type'
      when 'reply', 'note' then
        if trim(coalesce(v_value, '')) <> '' then
          insert into public.assistra_messages (workspace_id, ticket_id, body, sender_id, sender_name, sender_email, is_internal, is_automatic)
          values (v_ticket.workspace_id, p_ticket_id, app.assistra_fill(v_value, v_ticket, p_author), p_author,
            case when p_author is null then (select name from public.workspaces where id = v_ticket.workspace_id) else app.assistra_signature(p_author) end,
            (select email from auth.users where id = p_author), v ->> 'type' = 'note', p_author is null);
        end if;
      when 'status' then
        update public.assistra_tickets set status = v_value where id = p_ticket_id and status <> v_value;
      when 'priority' then
        update public.assistra_tickets set priority = v_value where id = p_ticket_id and priority <> v_value;
      when 'assign' then
        update public.assistra_tickets set assignee_id = case when v_value = 'me' then p_author else app.as_id(v_value) end
        where id = p_ticket_id and case when p_author is null
          -- A rule goes on after somebody whom it names has left.
          then coalesce(app.as_id(v_value) = any (app.assistra_agents(v_ticket.workspace_id)), v_value is distinct from 'me') else true end;
      when 'add_tags' then
        update public.assistra_tickets set tags = tags || array(select distinct t from unnest(v_texts) t where t <> all (tags))
        where id = p_ticket_id and not tags @> v_texts;
      when 'remove_tags' then
        update public.assistra_tickets set tags = array(select t from unnest(tags) with ordinality o (t, n) where t <> all (v_texts) order by n)
        where id = p_ticket_id and tags && v_texts;
      else null;
    end case;
  end loop;
end $$;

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

create or replace function app.heraldo_watch(p_automation public.heraldo_automations, p_starts boolean, p_only uuid[] default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_filter jsonb;
  v_new uuid[];
begin
  if app.heraldo_trigger_of(p_automation) <> 'segment' then return; end if;
  select conditions into v_filter from public.heraldo_segments
  where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation);
  if v_filter is null or app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return; end if;
  v_filter := to_jsonb(app.filter_sql('public.heraldo_subscribers', v_filter));
  -- Whoever has left it can enter it again.
  execute format('delete from app.heraldo_segment_members m using public.heraldo_subscribers r
    where m.automation_id = $1 and r.id = m.subscriber_id and ($2 is null or r.id = any ($2)) and not (%s)', v_filter #>> '{}') using p_automation.id, p_only;
  execute format('with added as (
      insert into app.heraldo_segment_members (automation_id, subscriber_id)
      select $1, r.id from public.heraldo_subscribers r
      where r.workspace_id = $2 and r.unsubscribed_at is null and ($3 is null or r.id = any ($3)) and (%s)
      on conflict do nothing returning subscriber_id
    ) select array_agg(subscriber_id) from added', v_filter #>> '{}') into v_new using p_automation.id, p_automation.workspace_id, p_only;
  if p_starts and v_new is not null then perform app.heraldo_enter(p_automation, v_new); end if;
end $$;
set check_function_bodies = on;
-- End of the functions.
