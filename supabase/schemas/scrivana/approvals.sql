-- Where a document stands by its approvals, of each person the latest; nothing where nobody was asked. Who
-- approved an earlier text has not approved this one.
create or replace function app.approved_status(p_document_id uuid, p_revision integer) returns text
language sql stable security definer set search_path = '' as $$
  select case
    when count(*) = 0 then null
    when bool_or(status = 'rejected') then 'draft'
    when bool_or(status = 'pending') then 'in_review'
    when bool_and(content_revision = p_revision) then 'approved'
    else 'draft' end
  from (
    select distinct on (approver_id) status, content_revision from public.scrivana_approvals
    where document_id = p_document_id order by approver_id, created_at desc, id
  ) latest
$$;

create or replace function app.decide_approval() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_revision integer;
begin
  if old.status <> 'pending' then
    raise exception 'This was decided already.' using errcode = 'PT409', detail = 'decided';
  end if;
  -- Nobody changes the text between this look at it and the decision.
  select content_revision into v_revision from public.scrivana_documents where id = new.document_id for share;
  if new.status <> 'pending' and new.content_revision is distinct from v_revision then
    raise exception 'The text has changed since you read it. Look at it once more, then decide.'
      using errcode = 'PT409', detail = 'text_changed';
  end if;
  new.decided_at := case when new.status <> 'pending' then now() end;
  return new;
end $$;

create or replace function app.follow_approvals() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document_id constant uuid := coalesce(new.document_id, old.document_id);
begin
  if tg_op = 'UPDATE' then
    perform app.log_document(v_document_id, new.status, jsonb_strip_nulls(jsonb_build_object('comment', new.comment)));
  elsif tg_op = 'INSERT' then
    perform app.log_document(v_document_id, 'approval_requested', jsonb_build_object('approver_id', new.approver_id));
  end if;
  update public.scrivana_documents d set status = s.status
  from (select coalesce(app.approved_status(id, content_revision), 'draft') as status
    from public.scrivana_documents where id = v_document_id) s
  where d.id = v_document_id and d.status in ('draft', 'in_review', 'approved') and d.status <> s.status;
  return null;
end $$;
