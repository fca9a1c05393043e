-- The application for a change of its status, which waits for others under way.
create or replace function app.take_loan(p_id uuid) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_loan_applications;
begin
  select * into v from public.ledgra_loan_applications where id = p_id for update;
  if v.id is null or not v.workspace_id = any (app.my_workspaces()) then
    raise exception 'This application no longer exists.' using errcode = 'PT404';
  end if;
  return v;
end $$;

create or replace function app.require_applicant(v public.ledgra_loan_applications) returns void language plpgsql set search_path = '' as $$
begin
  if v.created_by is distinct from auth.uid() then
    raise exception 'Only the applicant does this.' using errcode = '42501';
  end if;
end $$;

create or replace function public.ledgra_submit_loan(p_id uuid) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_loan_applications := app.take_loan(p_id);
  v_missing text;
begin
  perform app.require_applicant(v);
  if v.status not in ('draft', 'additional_info', 'withdrawn') then
    raise exception 'This application is with its reviewers already.' using errcode = 'PT409';
  end if;
  select string_agg(label, ', ' order by n) into v_missing from (values
    (1, 'legal name', v.legal_name), (2, 'amount', v.requested_amount::text), (3, 'term', v.term_months::text), (4, 'purpose', v.purpose),
    (5, 'contact''s name', v.contact_name), (6, 'contact''s title', v.contact_title), (7, 'contact''s e-mail', v.contact_email),
    (8, 'contact''s phone', v.contact_phone), (9, 'annual revenue', v.annual_revenue::text), (10, 'monthly revenue', v.monthly_revenue::text),
    (11, 'monthly expenses', v.monthly_expenses::text), (12, 'existing debt', v.existing_debt::text), (13, 'cash on hand', v.cash_on_hand::text),
    (14, 'accounts receivable', v.accounts_receivable::text), (15, 'accounts payable', v.accounts_payable::text)) f (n, label, given)
  where coalesce(trim(given), '') = '';
  if v_missing is not null then
    raise exception 'Still missing: %.', v_missing using errcode = '23514';
  end if;
  update public.ledgra_loan_applications set status = 'submitted', submitted_at = now() where id = p_id returning * into v;
  return v;
end $$;
select app.offer('public.ledgra_submit_loan(uuid)', 'authenticated');

create or replace function public.ledgra_withdraw_loan(p_id uuid) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_loan_applications := app.take_loan(p_id);
begin
  perform app.require_applicant(v);
  if v.status in ('rejected', 'withdrawn') then
    raise exception 'This application is % already.', v.status using errcode = 'PT409';
  end if;
  update public.ledgra_loan_applications set status = 'withdrawn' where id = p_id returning * into v;
  return v;
end $$;
select app.offer('public.ledgra_withdraw_loan(uuid)', 'authenticated');

-- The letters of both functions are written by the server, which looks up whom they go to.
create or replace function public.ledgra_assign_loan(p_id uuid, p_assignee_id uuid default null) returns public.ledgra_loan_applications
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_loan_applications := app.take_loan(p_id);
  v_before constant uuid := v.assignee_id;
begin
  if v.status = 'draft' or not v.workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only an admin of the workspace chooses who reviews an application.' using errcode = '42501';
  elsif p_assignee_id = v.created_by then
    raise exception 'Nobody reviews their own application.' using errcode = '23514';
  elsif p_assignee_id is not null and not exists (
    select from public.workspace_members where workspace_id = v.workspace_id and user_id = p_assignee_id and role <> 'guest') then
    raise exception 'Only people of the workspace review its applications.' using errcode = '23514';
  end if;
  update public.ledgra_loan_applications set assignee_id = p_assignee_id where id = p_id returning * into v;
  if p_assignee_id is distinct from v_before and p_assignee_id <> auth.uid() then
    perform public.schedule_work('ledgra-loan-assignment', jsonb_build_object('application_id', p_id, 'assignee_id', p_assignee_id,
      'assigner_id', auth.uid()), now(), format('ledgra-loan-assignment-%s-%s-%s', p_id, p_assignee_id, v.updated_at));
  end if;
  return v;
end $$;
select app.offer('public.ledgra_assign_loan(uuid,uuid)', 'authenticated');

-- Records a decision and takes the application there. The steps are those of src/lib/lending/loanStatus.ts.
-- Decided is what the reviewer saw: an application that moved on meanwhile is refused.
create or replace function public.ledgra_decide_loan(p_id uuid, p_from text, p_to text, p_notes text default null)
returns public.ledgra_loan_decisions language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_loan_applications := app.take_loan(p_id);
  v_steps constant jsonb := '{"submitted": ["under_review", "additional_info", "approved", "rejected"],
    "under_review": ["additional_info", "approved", "rejected"], "additional_info": ["under_review", "rejected"],
    "approved": ["under_review"], "rejected": ["under_review"]}';
  v_decision public.ledgra_loan_decisions;
begin
  if v.created_by = auth.uid() then
    raise exception 'Nobody decides about their own application.' using errcode = '42501';
  elsif v.status = 'draft' or v.assignee_id is distinct from auth.uid() and not v.workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only reviewers decide about an application.' using errcode = '42501';
  elsif v.status is distinct from p_from then
    raise exception 'This application changed meanwhile: it is % now.', replace(v.status, '_', ' ') using errcode = 'PT409';
  elsif not coalesce(v_steps -> v.status ? p_to, false) then
    raise exception 'An application that is % can''t become %.', replace(v.status, '_', ' '), replace(p_to, '_', ' ') using errcode = 'PT409';
  end if;
  insert into public.ledgra_loan_decisions (loan_application_id, workspace_id, from_status, to_status, notes, reviewer_id)
  values (p_id, v.workspace_id, v.status, p_to, nullif(trim(p_notes), ''), auth.uid()) returning * into v_decision;
  update public.ledgra_loan_applications set status = p_to where id = p_id;
  if coalesce(v.contact_email, '') <> '' then
    perform public.schedule_work('ledgra-loan-decision', jsonb_build_object('decision_id', v_decision.id), now(),
      'ledgra-loan-decision-' || v_decision.id);
  end if;
  return v_decision;
end $$;
select app.offer('public.ledgra_decide_loan(uuid,text,text,text)', 'authenticated');

-- Adds papers and takes one away, as far as the row rules let the caller change the application.
create or replace function public.ledgra_change_loan_papers(p_id uuid, p_added jsonb default '[]', p_removed text default null) returns void
language plpgsql set search_path = '' as $$
begin
  update public.ledgra_loan_applications set papers = (
    select coalesce(jsonb_agg(paper order by n), '[]') from jsonb_array_elements(papers) with ordinality p (paper, n)
    where paper ->> 'id' is distinct from p_removed) || p_added
  where id = p_id;
  if not found then
    raise exception 'This application can no longer be changed.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.ledgra_change_loan_papers(uuid,jsonb,text)', 'authenticated');

-- loans/<application>/… is for those who see the application, and changes only while its applicant may change it.
create or replace function app.may_use_loan_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_loan_applications a
      where a.id::text = split_part(path, '/', 4) and a.workspace_id::text = split_part(path, '/', 1)
        and a.workspace_id <> all (app.my_reduced_workspaces()) and case
          when p_write then a.created_by = auth.uid() and a.status in ('draft', 'additional_info', 'withdrawn')
          else a.created_by = auth.uid()
            or a.status <> 'draft' and (a.assignee_id = auth.uid() or a.workspace_id = any (app.my_workspaces('admin'))) end))
$$;
