-- Which domain a campaign's latest mail came from, however many it sent.
create index on public.heraldo_sends (campaign_id, sent_at) where sent_at is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.people_named(p_workspace_id uuid, p_text text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(m.user_id), '{}')
  from public.workspace_members m join public.profiles f on f.user_id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and trim(f.display_name) <> ''
    and lower(p_text) ~ ('@' || regexp_replace(lower(f.display_name), '(\W)', '\\\1', 'g') || '(?![[:lower:][:digit:]])')
$$;

create or replace function app.first_here(p_workspace_id uuid, variadic p_users uuid[]) returns uuid
language sql stable security definer set search_path = '' as $$
  select user_id from public.workspace_members
  where workspace_id = p_workspace_id and (user_id = any (p_users) and role <> 'guest' or role = 'owner')
  order by array_position(p_users, user_id), created_at limit 1
$$;

create or replace function public.crewden_process_pay_run(p_id uuid, p_net_total numeric, p_bank_account_id uuid, p_exchange_rate numeric default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if not exists (select from public.ledgra_pay_runs where id = p_id and company_id = any (app.my_paying_companies())) then
    raise exception 'Your role doesn''t allow you to pay people.' using errcode = '42501';
  end if;
  v := app.take_pay_run(p_id, null);
  if v.status = 'draft' then
    perform app.move_pay_run(p_id, 'approved', jsonb_strip_nulls(jsonb_build_object('net_total', p_net_total, 'exchange_rate',
      case when coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date)) is null then p_exchange_rate end)));
  end if;
  perform app.move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id));
end $$;

select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid,numeric)', 'authenticated');

create or replace function public.dealwright_settle_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.dealwright_runs;
  v_deal public.dealwright_deals;
  v_value constant text := p_act ->> 'value';
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
begin
  select * into v_run from public.dealwright_runs
  where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_deal from public.dealwright_deals where id = v_run.deal_id for update;
  if v_deal.deleted_at is not null then
    update public.dealwright_runs set status = 'ended' where id = p_run_id;
    return;
  end if;
  perform set_config('app.round', v_run.round::text, true);
  begin
    case p_act ->> 'type'
      when 'change_label' then
        update public.dealwright_deals set labels = array_remove(labels, v_value) || v_value where id = v_deal.id and v_value <> '';
      when 'change_priority' then
        update public.dealwright_deals set priority = v_value where id = v_deal.id;
      when 'move_to_stage' then
        update public.dealwright_deals set stage_id = v_value::uuid where id = v_deal.id and stage_id <> v_value::uuid;
      when 'log_activity' then
        insert into public.dealwright_activities (workspace_id, deal_id, type, title, completed_at, created_by)
        values (v_deal.workspace_id, v_deal.id, 'note', v_value, now(), null);
      when 'send_notification' then
        perform app.dealwright_notify(coalesce(v_deal.owner_id, v_run.author_id), v_deal.workspace_id, 'rule', v_value, v_deal.title, v_deal.id);
      when 'send_email' then
        perform app.dealwright_write_mail(v_deal, v_run.author_id, v_deal.contact_email, p_act -> 'mail', v_run.name);
      else null;
    end case;
  exception
    when sqlstate 'PT429' then
      -- Too many letters for now: this step is done later.
      p_move := jsonb_build_object('next', coalesce(p_act ->> 'step', v_run.step), 'state', 'paused');
      v_due := now() + interval '1 hour';
    when others then
      v_error := sqlerrm;
  end;
  perform set_config('app.round', '', true);

  update public.dealwright_runs set
    step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end, due_at = v_due, error = v_error,
    tries = case when p_move ->> 'state' = 'retrying' then tries + 1 else 0 end,
    status = case when v_error is not null and p_move ->> 'state' <> 'retrying' then 'failed'
      when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id and status = 'active' returning * into v_run;
  if v_run.status = 'active' and v_due > now() then
    perform app.dealwright_wake_run(v_run.id, v_run.deal_id, v_due);
  elsif v_run.status = 'failed' then
    -- Its author may have left, or never been known.
    perform app.dealwright_notify(app.first_here(v_deal.workspace_id, v_run.author_id, v_deal.owner_id), v_deal.workspace_id, 'failed',
      format('“%s” stopped', v_run.name), v_error, v_deal.id);
  end if;
end $$;

select app.offer('public.dealwright_settle_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function public.ledgra_payroll_account(p_company_id uuid, p_user_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_found jsonb[];
begin
  perform app.require_finance(p_company_id, null);
  if not p_company_id = any (app.my_finance_companies('payroll.view'))
    and not (p_user_id = auth.uid() and app.has_proven_address() and p_company_id = any (app.my_finance_companies('expenses.edit')))
  then
    return null;
  end if;
  select array_agg(jsonb_build_object('account_holder', e.name, 'iban', nullif(trim(e.bank_iban), ''),
    'account_number', nullif(trim(e.bank_account_number), ''), 'routing_number', nullif(trim(e.bank_routing_number), '')))
  into v_found
  from public.ledgra_employees e
  left join public.crewden_employees h on h.id = e.crewden_id
  -- Whose account HR knows is nobody else's, whoever has their former address by now.
  join auth.users u on u.id = p_user_id and coalesce(u.id = h.account_id, lower(trim(coalesce(h.email, e.email))) = lower(u.email))
  where e.company_id = p_company_id and coalesce(nullif(trim(e.bank_iban), ''), nullif(trim(e.bank_account_number), '')) is not null;
  -- Of two people with one address, nobody can tell whose it is.
  return case when cardinality(v_found) = 1 then v_found[1] end;
end $$;

select app.offer('public.ledgra_payroll_account(uuid,uuid)', 'authenticated');

create or replace function app.heraldo_domain_of(p_campaign_id uuid) returns text language sql stable set search_path = '' as $$
  select app.sending_domain(m.workspace_id, m.from_email, s.sent_at)
  from (select id, sent_at from public.heraldo_sends where campaign_id = p_campaign_id and sent_at is not null order by sent_at desc limit 1) s
  join public.mail_letters l on l.id = s.id join public.mailings m on m.id = l.mailing_id
$$;

create or replace function app.tell_owner(p_document public.inkseal_documents, p_type text, p_title text, p_text text default null)
returns void language sql set search_path = '' as $$
  insert into public.inkseal_notifications (workspace_id, user_id, document_id, type, title, description, document_name)
  select p_document.workspace_id, person, p_document.id, p_type, p_title, p_text, p_document.title
  from app.first_here(p_document.workspace_id, p_document.owner_id, p_document.created_by) person where person is not null
$$;

create or replace function public.workstep_settle_rule(p_run_id uuid, p_stood_at text, p_acts boolean, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.workstep_automation_logs;
  v_rule public.workstep_automations;
  v_task public.workstep_tasks;
  v_config jsonb;
  v_error text := p_move ->> 'error';
  v_responsible uuid;
begin
  select * into v_run from public.workstep_automation_logs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into v_rule from public.workstep_automations where id = v_run.automation_id;
  v_config := v_rule.action_config;
  select * into v_task from public.workstep_tasks where id = v_run.task_id and deleted_at is null;
  perform set_config('app.round', v_run.round::text, true);
  -- A rule may be called like a colleague.
  perform set_config('app.actor', format('Rule “%s”', v_rule.name), true);
  if p_acts then
    begin
      if v_task.id is null then raise exception 'The task is no longer there.'; end if;
      case v_rule.action_type
        when 'set_status' then
          update public.workstep_tasks set status = coalesce(v_config ->> 'status', status) where id = v_task.id;
        when 'set_priority' then
          update public.workstep_tasks set priority = coalesce(v_config ->> 'priority', priority) where id = v_task.id;
        when 'set_assignee' then
          if nullif(v_config ->> 'assignee_id', '') is null then raise exception 'The rule doesn’t say who gets the task.'; end if;
          update public.workstep_tasks set assignee_id = (v_config ->> 'assignee_id')::uuid where id = v_task.id;
        when 'move_to_section' then
          if not exists (select from public.workstep_sections where id::text = v_config ->> 'section_id' and project_id = v_task.project_id) then
            raise exception 'The rule’s section is no longer there.';
          end if;
          update public.workstep_tasks set section_id = (v_config ->> 'section_id')::uuid, position = coalesce((
            select max(position) + 1000 from public.workstep_tasks
            where coalesce(parent_task_id, section_id, project_id)::text = v_config ->> 'section_id'), 1000)
          where id = v_task.id and section_id::text is distinct from v_config ->> 'section_id';
        when 'add_label' then
          insert into public.workstep_task_labels (task_id, label_id, workspace_id)
          select v_task.id, id, workspace_id from public.workstep_labels where id::text = v_config ->> 'label_id' and workspace_id = v_task.workspace_id
          on conflict do nothing;
        when 'add_comment' then
          insert into public.workstep_comments (workspace_id, task_id, user_id, rule_name, content)
          values (v_task.workspace_id, v_task.id, null, v_rule.name, v_config ->> 'content');
        when 'mark_complete' then
          if v_config ->> 'target' = 'parent' then
            update public.workstep_tasks t set status = 'done' where id = v_task.parent_task_id and not is_completed and not exists (
              select from public.workstep_tasks s where s.parent_task_id = t.id and not s.is_completed and s.deleted_at is null);
          else
            update public.workstep_tasks set status = 'done' where id = v_task.id and not is_completed;
          end if;
        when 'set_due_date' then
          update public.workstep_tasks set due_date = app.workstep_today(workspace_id) + coalesce(app.workstep_days(v_config ->> 'days'), 0)
          where id = v_task.id;
      end case;
    exception when others then
      v_error := sqlerrm;
    end;
  end if;
  perform set_config('app.round', '', true);
  perform set_config('app.actor', '', true);

  update public.workstep_automation_logs set
    step = p_move ->> 'next', message = v_error, executed_at = now(), due_at = coalesce((p_move ->> 'due_at')::timestamptz, now()),
    status = case when v_error is not null then 'failed' when p_move ->> 'next' is null then 'completed' else status end
  where id = p_run_id;
  v_responsible := app.first_here(v_rule.workspace_id, v_rule.created_by);
  if v_error is not null and not exists (
    select from public.workstep_notifications where user_id = v_responsible and type = 'failed' and not is_read and title = format('“%s” failed', v_rule.name))
  then
    perform app.workstep_notify(v_responsible, v_rule.workspace_id, 'failed', format('“%s” failed', v_rule.name), v_error, v_rule.project_id, null, v_task.id);
  end if;
end $$;

select app.offer('public.workstep_settle_rule(uuid,text,boolean,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
